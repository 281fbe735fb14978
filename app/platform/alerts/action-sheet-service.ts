import { Injectable, inject } from '@angular/core';
import { ActionSheetController, type ActionSheetOptions } from '@ionic/angular';
import { I18nService } from '../texts';

/** A list of actions that slides up from the bottom; the buttons' handlers tell what was chosen. */
@Injectable({ providedIn: 'root' })
export class ActionSheetService {
  private readonly sheets = inject(ActionSheetController);
  private readonly i18n = inject(I18nService);

  async present(options: ActionSheetOptions): Promise<void> {
    const sheet = await this.sheets.create(this.translateHeaderAndButtonText(options));
    await sheet.present();
  }

  /** The `data` of the pressed button, once the sheet has gone and holds the focus no longer. */
  async ask<Answer>(options: ActionSheetOptions): Promise<Answer | undefined> {
    const sheet = await this.sheets.create(this.translateHeaderAndButtonText(options));
    const closed = sheet.onDidDismiss<Answer>();
    await sheet.present();
    return (await closed).data;
  }

  translateHeaderAndButtonText(options: ActionSheetOptions): ActionSheetOptions {
    const say = (text: string | undefined) => text && this.i18n.word('action_sheet', text);
    return {
      ...options,
      header: say(options.header),
      buttons: options.buttons.map(button =>
        typeof button === 'string' ? (say(button) ?? '') : { ...button, text: say(button.text) },
      ),
    };
  }
}
