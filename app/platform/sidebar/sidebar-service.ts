import { Injectable, signal } from '@angular/core';

export interface SidebarBar {
  mark(view: string, index: number): void;
  focus(): void;
}

/** Lets the root page show or hide the sidebar, and pages mark their own entry in it. */
@Injectable({ providedIn: 'root' })
export class SidebarService {
  /** The sale screen is taking a payment: the entries don't answer, nothing may lead away from it. */
  isPaying = false;

  private readonly hidden = signal(true);
  private sidebar: SidebarBar | undefined;

  get isHide(): boolean {
    return this.hidden();
  }

  hideSidebar(flag: boolean): void {
    this.hidden.set(flag);
  }

  setComponent(sidebar?: SidebarBar): void {
    this.sidebar = sidebar;
  }

  /** Gives it the keyboard, when it can be seen. */
  focus(): void {
    if (!this.isHide) this.sidebar?.focus();
  }

  /** A page marks its entry when it is shown: the slug, and the entry's position for the keyboard. */
  setMenuIndex(view: string, index: number): void {
    this.sidebar?.mark(view, index);
  }
}
