/*
 * Gives report forms their common frame around one `ReportCreateForm`, which the host hands in as
 * `page`. The class keeps no form state of its own; it only derives a text prefix from that page
 * and registers an icon.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';
import { DaterangePickerInput } from '../../widgets/dates';
import { FormEnter } from '../../widgets/page-parts';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormField } from '../../widgets/text-fields';
import type { ReportCreateForm } from './report-create-form';
import { ReportProgressBar } from './report-progress-bar';
import { ReportSection } from './report-section';

/** What the five forms share: the bar, period, branch and name. Content marked `field` joins these; the rest follows. */
@Component({
  selector: 'sv-report-form',
  imports: [
    DaterangePickerInput,
    FormEnter,
    FormField,
    ReportProgressBar,
    ReportSection,
    SharedCommonModule,
    SharedFormsModule,
  ],
  templateUrl: './report-form.html',
  styles: 'ion-spinner { width: 20px; height: 20px; margin-inline-end: 6px }',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReportForm {
  readonly page = input.required<ReportCreateForm>();

  /**
   * Computed, because a required input throws when it is read before the host has bound it, as a
   * plain field initializer would do.
   */
  protected readonly texts = computed(() => `${this.page().texts}.nothing`);

  constructor() {
    addIcons({ checkmark });
  }
}
