import { Injectable, inject } from '@angular/core';
import { PopoverController, type PopoverOptions } from '@ionic/angular';
import { AppServices } from '../host';

/** Small panels beside the control that opened them, one at a time. They own the keyboard while they are open. */
@Injectable({ providedIn: 'root' })
export class PopoverServices {
  currentPopoverName: string | undefined;
  previousView: string | undefined;
  private readonly popovers = inject(PopoverController);
  private readonly app = inject(AppServices);
  private open: HTMLIonPopoverElement | undefined;

  /** Resolves with the closing data; with none when it was closed without, or when another popover is open. */
  async create<Data = unknown>(options: PopoverOptions, name: string): Promise<Data | undefined> {
    if (this.currentPopoverName) return undefined;
    this.previousView = this.app.view;
    this.currentPopoverName = this.app.view = name;
    try {
      const popover = (this.open = await this.popovers.create({ ...options, cssClass: options.cssClass ?? name }));
      const closed = popover.onDidDismiss<Data>();
      await popover.present();
      return (await closed).data;
    } finally {
      this.app.view = this.previousView;
      this.currentPopoverName = this.previousView = this.open = undefined;
    }
  }

  /** Also closes a popover that is still on its way in: keys are quicker than its entrance. */
  dismiss(data?: unknown): Promise<boolean> {
    return this.open?.dismiss(data) ?? Promise.resolve(false);
  }

  getTop() {
    return this.popovers.getTop();
  }
}
