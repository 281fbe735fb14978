import { ChangeDetectionStrategy, Component } from '@angular/core';

/** Beside the list while no month is open. */
@Component({
  selector: 'sv-report-nothing-component',
  template: '<div class="sv-scroll sv-body"></div>',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterNothingComponent {}
