import { Injectable, inject } from '@angular/core';
import { AppLanguage } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { AppServices, DesktopBridge } from '../../platform/host';
import { I18nService, type LanguageCode } from '../../platform/texts';

const languageOf = (value: unknown): LanguageCode => (value === 'en-US' ? 'en-US' : 'th-TH');

/** Applies the languages of the pages and of the drug labels: Thai until the account's settings can be read. */
@Injectable({ providedIn: 'root' })
export class LanguageStart {
  appLangCode: LanguageCode = 'th-TH';
  private readonly app = inject(AppServices);
  private readonly bridge = inject(DesktopBridge);
  private readonly i18n = inject(I18nService);

  async initialTranslate(account?: string): Promise<true> {
    const config = await this.getAppConfig(account);
    // Before an account is open, the last one's language is the best guess.
    this.appLangCode = languageOf(config['app'] ?? (account ? undefined : localStorage.getItem('app_config_language')));
    this.bridge.hostChannel?.send('app-language', { code: this.appLangCode });
    AppLanguage.AppLanguageCode = this.appLangCode;
    document.documentElement.lang = this.appLangCode.slice(0, 2);
    this.i18n.setDefaultLang(this.appLangCode);
    // The table has been read once one of its groups is there.
    await this.i18n.getGroup('app');
    if (account) {
      AppLanguage.LabelLanguageCode = languageOf(config['label']);
      this.i18n
        .getGroup('label_template', AppLanguage.LabelLanguageCode)
        .then(texts => (AppLanguage.Label = texts), ignore);
    }
    return true;
  }

  getAppConfig(account?: string): Promise<Record<string, unknown>> {
    return account ? this.app.getConfig('language', '') : Promise.resolve({});
  }
}

const ignore = (error: unknown) => Logger.warn('texts not read', error);
