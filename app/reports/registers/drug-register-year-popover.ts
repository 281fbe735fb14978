/*
 * Offers one button per calendar year from 2022 up to the current year and hands the picked year
 * back through the popover service. A year's button answers with `submit` and the year, while
 * closing from the bar answers with an empty object, so a caller tells the two apart by `submit`.
 */
import { ChangeDetectionStrategy, Component, ViewEncapsulation, inject } from '@angular/core';
import { PopoverServices } from '../../platform/dialogs';
import { PageBar } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';

const FIRST_YEAR = 2022;

export interface YearAnswer {
  submit?: true;
  year?: string;
}

@Component({
  selector: 'sv-year-selector-popover',
  imports: [PageBar, SharedCommonModule],
  template: `
    <sv-page-bar (closed)="close({})">
      <h2>{{ 'database.report.view.year_options.title' | translate }}</h2>
    </sv-page-bar>
    @for (year of years; track year) {
      <button type="button" class="sv-row" (click)="close({ submit: true, year })">
        {{ 'database.report.view.year_options.year_text' | translate: { value: year } }}
      </button>
    }
  `,
  styleUrl: './register-popovers.css',
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterYearPopover {
  /**
   * The `+ 1` counts both ends: in 2026 the length is 2026 - 2022 + 1 = 5, which gives '2022' to
   * '2026'. The list is built once for each popover from the device's clock.
   */
  protected readonly years = Array.from({ length: new Date().getFullYear() - FIRST_YEAR + 1 }, (_, index) =>
    String(FIRST_YEAR + index),
  );
  private readonly popovers = inject(PopoverServices);

  protected close(answer: YearAnswer): void {
    void this.popovers.dismiss(answer);
  }
}
