import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { NavCardComponent } from '../../widgets/navigation-cards';

/** What stands beside a list while no receipt is open: the card that exports it. An export that gives no file says why. */
@Component({
  selector: 'sv-export-card',
  imports: [NavCardComponent, TranslatePipe],
  host: { class: 'sv-page' },
  template: `
    @let title = texts() + '.export_csv_title' | translate;
    @let name = texts() + '.export_csv_name' | translate;
    <header class="sv-bar"></header>
    <div class="sv-scroll sv-body"><sv-nav-card-component [navigators]="[[{ title, name, method }]]" /></div>
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExportCard {
  /** The group of the card's texts. */
  readonly texts = input.required<string>();
  readonly emptyText = input.required<string>();
  /** Saves the file. Answers false when there is no receipt to put into one. */
  readonly save = input.required<() => Promise<boolean>>();

  private readonly i18n = inject(I18nService);
  private readonly spinner = inject(SpinnerService);
  private readonly toast = inject(ToastService);
  private isBusy = false;

  protected readonly method = async (): Promise<void> => {
    if (this.isBusy) return;
    this.isBusy = true;
    this.spinner.show();
    try {
      if (!(await this.save()())) void this.toast.danger(this.i18n.text(this.emptyText()));
    } catch (error) {
      Logger.warn('receipts not exported', error);
      void this.toast.danger(this.i18n.text('database.receipt.view.toast.please_try_again_later'));
    } finally {
      this.isBusy = false;
      this.spinner.hide();
    }
  };
}
