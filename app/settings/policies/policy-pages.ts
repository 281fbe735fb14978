/*
 * Shows the privacy policy and the terms, each read from a packaged HTML file in the program's
 * language. The shared base fetches the text and handles closing, while each page adds only a
 * heading key and a folder name.
 */
import { ChangeDetectionStrategy, Component, Directive, inject, resource } from '@angular/core';
import { Router } from '@angular/router';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { SharedListModule } from '../../widgets/shared';
import { SettingsBar } from '../form';

/** Shows a packaged text in the page itself: in a frame of its own it would keep the keys from the program. */
@Directive()
abstract class PolicyPage {
  protected abstract readonly heading: string;
  /** Its folder under assets/templates, with a file for each language. */
  protected abstract readonly template: string;

  private readonly router = inject(Router);
  /**
   * Read once for each page made; a page that is already open keeps its language.
   */
  private readonly language = inject(I18nService).defaultLang;

  /**
   * The loader runs after construction, when the subclass has set its template.
   */
  protected readonly text = resource({
    loader: async () => {
      const answer = await fetch(`assets/templates/${this.template}/${this.language}.html`);
      // A fetch does not reject on a status such as 404, so without this check the error page
      // would be shown as the policy.
      if (!answer.ok) throw new Error(`The text was answered with ${answer.status}.`);
      return answer.text();
    },
  });

  constructor() {
    inject(AppServices).view = 'policy';
  }

  protected async close(): Promise<void> {
    await this.router.navigateByUrl('/setting', { replaceUrl: true });
  }
}

@Component({
  selector: 'sv-privacy-policy-page',
  imports: [SharedListModule, SettingsBar],
  templateUrl: './policy-pages.html',
  styleUrls: ['../form/settings-page.css', './policy-pages.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PrivacyPolicyPage extends PolicyPage {
  protected readonly heading = 'privacy_policy.title';
  protected readonly template = 'privacy_policy';
}

@Component({
  selector: 'sv-terms-conditions-page',
  imports: [SharedListModule, SettingsBar],
  templateUrl: './policy-pages.html',
  styleUrls: ['../form/settings-page.css', './policy-pages.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TermsConditionsPage extends PolicyPage {
  /**
   * The text key and the folder below are spelled differently, so neither can be derived from the
   * other.
   */
  protected readonly heading = 'terms_and_condition.title';
  protected readonly template = 'terms_conditions';
}
