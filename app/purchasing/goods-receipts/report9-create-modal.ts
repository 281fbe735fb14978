/*
 * Dialog that collects the lot entries for a goods receipt's lines and then the day. Entries and
 * day live in the Report9Draft passed in, so closing the dialog doesn't lose them. One run goes
 * from the day picker through a confirmation to a check of the date fields, and only then does
 * modalSubmit answer the caller.
 */
import { ChangeDetectionStrategy, Component, inject, input, signal, viewChildren } from '@angular/core';
import { addYears } from 'date-fns';
import { addIcons } from 'ionicons';
import { checkmark, chevronBack } from 'ionicons/icons';
import { DateTextPipe } from '../../core/ui';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ModalService, PopoverServices } from '../../platform/dialogs';
import { focusFirst, whenShown } from '../../platform/keyboard';
import { CALENDAR_VIEW, Datepicker, type DatepickerAnswer } from '../../widgets/dates';
import { FormEnter } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';
import type { Report9Draft } from './report9-draft';
import { Report9Line } from './report9-line';

addIcons({ checkmark, chevronBack });

/** A goods receipt may have hundreds of lines: only those in sight, and so many around the cursor, have fields. */
const ROWS_AT_HAND = 12;

/** Asks for each line's lot and whether it goes into the register of purchases, ข.ย.9; then for the day. */
@Component({
  selector: 'sv-report9-create-modal',
  imports: [FormEnter, Report9Line, SharedCommonModule],
  providers: [DateTextPipe],
  templateUrl: './report9-create-modal.html',
  styleUrl: './report9-create-modal.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Report9CreateModal {
  readonly draft = input.required<Report9Draft>();

  protected readonly modals = inject(ModalService);
  private readonly alert = inject(AlertServices);
  private readonly dates = inject(DateTextPipe);
  private readonly popovers = inject(PopoverServices);
  private readonly toast = inject(ToastService);

  protected readonly texts = 'database.goods_receipt.import_report9.';
  /**
   * Fixed when the dialog is created; the calendar starts on this day until the draft has one.
   */
  protected readonly openedAt = new Date();
  protected readonly cursorRow = signal(0);

  private readonly lines = viewChildren(Report9Line);
  /**
   * Held from the picker to the end of the submit, so that a second click can't start a second run
   * of questions.
   */
  private isAsking = false;

  constructor() {
    // The lines exist only after rendering, so the first lot number is looked up when the dialog
    // is shown. Without any line there is no element to pass.
    whenShown(() => focusFirst(this.lines().at(0)?.lotNo().nativeElement, 'sv-report9-create-modal'));
  }

  protected isAtHand(row: number): boolean {
    // Counts both ways and includes the limit: with the cursor in row 20, rows 8 to 32 are at
    // hand; in row 0, rows 0 to 12.
    return Math.abs(row - this.cursorRow()) <= ROWS_AT_HAND;
  }

  /** The day, the last question, and then the answer. Whoever backs out finds the dialog as it was. */
  protected async openDatepicker(event?: Event): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      const date = await this.askDate(event);
      if (date && (await this.confirm(date))) await this.submit();
    } finally {
      this.isAsking = false;
    }
  }

  private async askDate(event?: Event): Promise<Date | undefined> {
    const now = new Date();
    // The calendar opens on the day chosen earlier, if there is one, and takes days from one year
    // back to one year ahead.
    const componentProps = {
      date: this.draft().date ?? this.openedAt,
      minDate: addYears(now, -1),
      maxDate: addYears(now, 1),
      clearText: '',
    };
    const options = { component: Datepicker, componentProps, event };
    const answer = await this.popovers.create<DatepickerAnswer>(options, CALENDAR_VIEW);
    // The assignment is also the result. The day enters the draft before it is confirmed, so
    // whoever declines the confirmation finds it chosen when the picker opens again. Backing out
    // of the picker leaves the earlier day in place.
    return answer?.submit && answer.date ? (this.draft().date = answer.date) : undefined;
  }

  private confirm(date: Date): Promise<boolean> {
    const day = this.dates.transform(date, 'dd MMM yyyy');
    return this.alert.ask({
      message: `ข้อมูลการนำเข้าจะไม่สามารถกลับมาแก้ไขในภายหลังได้ ยืนยันการนำเข้าสต๊อกสินค้าวันที่ ${day} ใช่หรือไม่?`,
      submit: 'นำเข้าสต๊อกสินค้า',
      cancel: 'ปิด',
    });
  }

  private async submit(): Promise<void> {
    // Searches the date fields in row order. The first invalid one gets the focus and the dialog
    // stays open, because modalSubmit isn't reached.
    const refused = this.lines()
      .flatMap(line => line.dates())
      .find(({ invalid }) => invalid);
    if (refused) {
      refused.focus();
      return void this.toast.danger('โปรดตรวจสอบข้อมูลให้ถูกต้อง');
    }
    await this.modals.modalSubmit();
  }
}
