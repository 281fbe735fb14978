import { ChangeDetectionStrategy, Component } from '@angular/core';

/** Beside the list while no month is open. */
@Component({
  selector: 'sv-report-nothing-component',
  template: '',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterNothingComponent {}
