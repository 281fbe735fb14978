/*
 * Shows the months of a register as buttons, or a message naming the register, year and branch
 * when there are none. It keeps no state: the months and the open one come in as inputs, and a
 * click only sends the month out. The highlighted row therefore changes when the parent passes a
 * new id.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { chevronForward, clipboardOutline } from 'ionicons/icons';
import type { RegisterMonth } from '../../../contracts/rules';
import { ReportTextPipe } from '../../widgets/label-papers';
import { SharedCommonModule } from '../../widgets/shared';

// The template refers to these icons by name, so an icon added there has to be registered as well.
addIcons({ chevronForward, clipboardOutline });

/** The months of a year in which a register has lines. */
@Component({
  selector: 'sv-reports-component',
  imports: [ReportTextPipe, SharedCommonModule],
  template: `
    @for (report of reports(); track report._id) {
      <button
        type="button"
        class="sv-row"
        [attr.aria-current]="report._id === currentReportId()"
        (click)="selectReport.emit(report)"
      >
        <span class="sv-lines">
          <span class="sv-cut">{{ report.name }}</span>
          <span class="sv-cut sv-quiet"
            >อัปเดตล่าสุด <b>{{ report.$updatedAt | dateText }}</b></span
          >
        </span>
        <ion-icon name="chevron-forward" aria-hidden="true" />
      </button>
    } @empty {
      <div class="sv-empty">
        <ion-icon name="clipboard-outline" aria-hidden="true" />
        <h2>ยังไม่พบรายการ {{ reportSlug() | reportText }}</h2>
        <p>
          ภายในปี {{ year() }}<br /><b>เฉพาะ {{ branchName() }} เท่านั้น</b>
        </p>
      </div>
    }
  `,
  host: { class: 'sv-scroll sv-records' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugRegisterListComponent {
  /**
   * An empty array shows the message that nothing was found, so this component can't tell a list
   * still loading from a year without lines.
   */
  readonly reports = input.required<readonly RegisterMonth[]>();
  readonly reportSlug = input.required<string>();
  readonly year = input.required<string>();
  readonly branchName = input<string>();
  /** The month that is open beside the list. */
  readonly currentReportId = input<string>();
  /**
   * Carries the whole month, not just its id.
   */
  readonly selectReport = output<RegisterMonth>();
}
