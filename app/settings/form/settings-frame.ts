import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';
import { SharedListModule } from '../../widgets/shared';
import { SettingsBar } from './settings-bar';
import type { SettingsFormPage } from './settings-form-page';

addIcons({ checkmark });

/** Bar and body around the sections of a settings form. */
@Component({
  selector: 'sv-settings-frame',
  imports: [SharedListModule, SettingsBar],
  templateUrl: './settings-frame.html',
  styles: `
    :host {
      display: contents;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsFrame {
  readonly page = input.required<SettingsFormPage>();
  readonly heading = input.required<string>();
  readonly savesOnEnter = input(true);

  protected onEnter(event: Event): void {
    if (!this.savesOnEnter() || (event as KeyboardEvent).repeat) return;
    // On a button or a choice the key means that control.
    if ((event.target as Element).closest('button, ion-button, ion-select')) return;
    void this.page().submit();
  }
}
