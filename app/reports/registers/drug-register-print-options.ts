/*
 * Asks in a popover which layout a register is to be printed in. The choice by time is there in
 * any case, the one by product only when the opener asks for it. A click closes the popover with
 * the answer, which the opener awaits.
 */
import { ChangeDetectionStrategy, Component, ViewEncapsulation, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { PopoverServices } from '../../platform/dialogs';

/**
 * These values are also parts of translation keys, so a new layout needs both an option text and a
 * description.
 */
export type RegisterLayout = 'datetime' | 'product';

export interface PrintAnswer {
  submit: true;
  type: RegisterLayout;
}

@Component({
  selector: 'sv-report-print-options',
  imports: [TranslatePipe],
  template: `
    <header class="sv-heading">
      <h2>{{ 'database.report.view.options.title' | translate }}</h2>
    </header>
    @for (type of types(); track type) {
      <button type="button" class="sv-row" (click)="choose(type)">
        <span class="sv-lines">
          <span>{{ 'database.report.view.options.' + type + '_option' | translate }}</span>
          <span class="sv-quiet">{{ 'database.report.view.options.' + type + '_option_description' | translate }}</span>
        </span>
      </button>
    }
  `,
  styleUrl: './register-popovers.css',
  encapsulation: ViewEncapsulation.None,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterPrintOptions {
  /** Whether the layout by product is offered. */
  readonly product = input(false);

  protected readonly types = computed((): RegisterLayout[] =>
    this.product() ? ['datetime', 'product'] : ['datetime'],
  );
  private readonly popovers = inject(PopoverServices);

  protected choose(type: RegisterLayout): void {
    // `satisfies` checks the answer's shape here, since the opener merely names the type it
    // expects.
    void this.popovers.dismiss({ submit: true, type } satisfies PrintAnswer);
  }
}
