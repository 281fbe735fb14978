import { Injectable, inject } from '@angular/core';
import { ActionSheetController, type ActionSheetOptions } from '@ionic/angular';
import { I18nService, type TextGroup, textOf } from '../texts';

/** A list of actions that slides up from the bottom; the buttons' handlers tell what was chosen. */
@Injectable({ providedIn: 'root' })
export class ActionSheetService {
  private readonly sheets = inject(ActionSheetController);
  private readonly i18n = inject(I18nService);
  private words: TextGroup | undefined;

  async present(options: ActionSheetOptions): Promise<void> {
    await this.getActionSheetMessage();
    const sheet = await this.sheets.create(this.translateHeaderAndButtonText(options));
    await sheet.present();
  }

  async getActionSheetMessage(): Promise<TextGroup> {
    return (this.words ??= await this.i18n.getGroup('action_sheet'));
  }

  translateHeaderAndButtonText(options: ActionSheetOptions): ActionSheetOptions {
    const say = (text: string | undefined) => (text && textOf(this.words, text)) || text;
    return {
      ...options,
      header: say(options.header),
      buttons: options.buttons.map(button =>
        typeof button === 'string' ? (say(button) ?? '') : { ...button, text: say(button.text) },
      ),
    };
  }
}
