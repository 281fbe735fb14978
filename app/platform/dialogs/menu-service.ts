import { Injectable } from '@angular/core';

/** A menu draws itself and takes the keyboard in the same moment as it is shown: keys follow the opening one at once. */
export interface SideMenu {
  show(): void;
  /** Does nothing when the menu is closed. */
  hide(): void;
}

/** The side menus at the edge of the window, by their ids; one of them is open at a time. */
@Injectable({ providedIn: 'root' })
export class MenuService {
  private readonly menus = new Map<string, SideMenu>();

  attach(id: string, menu: SideMenu): void {
    this.menus.set(id, menu);
  }

  detach(id: string): void {
    this.menus.delete(id);
  }

  /** False when this window has no such menu. */
  open(id: string): boolean {
    for (const other of this.menus.keys()) if (other !== id) this.close(other);
    this.menus.get(id)?.show();
    return this.menus.has(id);
  }

  close(id: string): void {
    this.menus.get(id)?.hide();
  }
}
