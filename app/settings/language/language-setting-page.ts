/*
 * Lets the user pick the languages of the pages and of the labels, and reloads the program after a
 * change. The inherited submit calls save, which asks first, writes both choices and sets a timer
 * for the reload. Submit then shows the success text in the time that is left. Saving without a
 * change writes again but neither asks nor reloads.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { NonNullableFormBuilder } from '@angular/forms';
import { AlertServices } from '../../platform/alerts';
import { SpinnerService } from '../../platform/spinner';
import type { LanguageCode } from '../../platform/texts';
import { SharedCommonModule } from '../../widgets/shared';
import { SettingsFormPage, SettingsFrame, SettingsSection } from '../form';

const RESTART_QUESTION =
  'สำหรับการตั้งค่าการใช้ภาษา ระบบซาวันโตจะทำการรีสตาร์ทเพื่อเริ่มต้นการใช้งานในภาษานั้นๆ ยืนยันการรีสตาร์ทเพื่อตั้งค่าใช่หรือไม่?';
/** Long enough to read that it was saved. */
const RESTART_NOTICE_TIME = 1000;
/** The languages are the whole shop's, not a branch's. */
const NO_OWNER = '';

/**
 * Anything but "en-US" counts as Thai, a missing value included, so the form never holds a
 * language that the page does not offer.
 */
const languageOf = (stored: unknown): LanguageCode => (stored === 'en-US' ? 'en-US' : 'th-TH');

/** The languages of the pages and of the drug labels. Both are applied by the start, so a change starts anew. */
@Component({
  selector: 'sv-language-setting-page',
  imports: [SharedCommonModule, SettingsFrame, SettingsSection],
  templateUrl: './language-setting-page.html',
  styleUrls: ['../form/settings-page.css', './language-setting-page.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LanguageSettingPage extends SettingsFormPage {
  readonly texts = 'language_setting';
  protected readonly view = 'languageSetting';
  /**
   * Turns off the leader check, so the form stays enabled for every role.
   */
  protected override readonly hasOwnerRule = false;
  readonly form = inject(NonNullableFormBuilder).group({ app: languageOf(''), label: languageOf('') });

  protected readonly fields = [
    { control: this.form.controls.app, title: 'language_setting.system_title' },
    { control: this.form.controls.label, title: 'language_setting.label_title' },
  ];
  protected readonly languages = [
    { code: 'th-TH', name: 'ภาษาไทย', flag: 'assets/flags/thai.svg' },
    { code: 'en-US', name: 'English', flag: 'assets/flags/english.svg' },
  ] as const;

  private readonly alerts = inject(AlertServices);
  private readonly spinner = inject(SpinnerService);

  protected async load(): Promise<void> {
    const { app, label } = await this.app.getConfig('language', NO_OWNER);
    this.form.reset({ app: languageOf(app), label: languageOf(label) });
  }

  protected async save(): Promise<boolean> {
    // Read once, so that the question and the reload below rest on the same answer even if the
    // form changes while the question is open. Declining returns false: submit ends without a
    // toast and the choice stays unsaved.
    const restarts = this.isChange;
    if (restarts && !(await this.alerts.ask({ message: RESTART_QUESTION, submit: 'รีสตาร์ทเพื่อตั้งค่า' }))) return false;
    await this.app.updateConfig('language', NO_OWNER, this.form.getRawValue());
    if (restarts) {
      // Nothing may be begun in a window that is about to go.
      this.spinner.show();
      // Not awaited: save has to return before submit can show its success text. A failed write
      // rejects above and never gets here.
      setTimeout(() => location.reload(), RESTART_NOTICE_TIME);
    }
    return true;
  }

  protected override successText(): string {
    return 'ตั้งค่าการใช้ภาษาสำเร็จ';
  }
}
