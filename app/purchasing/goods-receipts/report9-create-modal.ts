import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  computed,
  inject,
  input,
  viewChild,
  viewChildren,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular';
import { addYears } from 'date-fns';
import { addIcons } from 'ionicons';
import { checkmark, chevronBack } from 'ionicons/icons';
import type { GoodsReceipt } from '../../core/documents';
import { DateTextPipe } from '../../core/ui';
import { AlertServices, ToastService } from '../../platform/alerts';
import { ModalService, PopoverServices } from '../../platform/dialogs';
import { focusFirst, whenShown } from '../../platform/keyboard';
import { lotEntryOf, type LotEntry } from '../../services/purchasing';
import { CALENDAR_VIEW, Datepicker, DatepickerInput, type DatepickerAnswer } from '../../widgets/dates';
import { FormEnter } from '../../widgets/page-parts';
import { SharedCommonModule } from '../../widgets/shared';

addIcons({ checkmark, chevronBack });

export interface Report9Answer {
  /** One for each line of the goods receipt. */
  entries: LotEntry[];
  /** The day on which the goods count as taken in. */
  date: Date;
}

const control = <Value>(value: Value) => new FormControl(value, { nonNullable: true });

/** Asks for each line's lot and whether it goes into the register of purchases, ข.ย.9; then for the day. */
@Component({
  selector: 'sv-report9-create-modal',
  imports: [DatepickerInput, FormEnter, IonCheckbox, ReactiveFormsModule, SharedCommonModule],
  providers: [DateTextPipe],
  templateUrl: './report9-create-modal.html',
  styleUrl: './report9-create-modal.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Report9CreateModal {
  readonly goodsReceipt = input.required<GoodsReceipt>();
  /** What was entered for a try that has failed. */
  readonly earlier = input<Report9Answer>();

  protected readonly modals = inject(ModalService);
  private readonly alert = inject(AlertServices);
  private readonly dates = inject(DateTextPipe);
  private readonly popovers = inject(PopoverServices);
  private readonly toast = inject(ToastService);

  protected readonly texts = 'database.goods_receipt.import_report9.';
  protected readonly openedAt = new Date();
  protected readonly rows = computed(() =>
    this.goodsReceipt().items.map((line, index) => {
      const entry = this.earlier()?.entries[index] ?? lotEntryOf(line);
      const form = new FormGroup({
        isRegistered: control(entry.isRegistered),
        lotNo: control(entry.lotNo),
        manufacturedDate: control(entry.manufacturedDate),
        expiredDate: control(entry.expiredDate),
      });
      return { line, form };
    }),
  );

  private readonly firstLotNo = viewChild<ElementRef<HTMLInputElement>>('lotNo');
  private readonly dateInputs = viewChildren(DatepickerInput);
  private date: Date | undefined;
  private isAsking = false;

  constructor() {
    whenShown(() => focusFirst(this.firstLotNo()?.nativeElement, 'sv-report9-create-modal'));
  }

  /** The day, the last question, and then the answer. Whoever backs out finds the dialog as it was. */
  protected async openDatepicker(event?: Event): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      const date = await this.askDate(event);
      if (date && (await this.confirm(date))) await this.submit(date);
    } finally {
      this.isAsking = false;
    }
  }

  private async askDate(event?: Event): Promise<Date | undefined> {
    const now = new Date();
    const componentProps = {
      date: this.date ?? this.earlier()?.date ?? this.openedAt,
      minDate: addYears(now, -1),
      maxDate: addYears(now, 1),
      clearText: '',
    };
    const options = { component: Datepicker, componentProps, event };
    const answer = await this.popovers.create<DatepickerAnswer>(options, CALENDAR_VIEW);
    return answer?.submit && answer.date ? (this.date = answer.date) : undefined;
  }

  private confirm(date: Date): Promise<boolean> {
    const day = this.dates.transform(date, 'dd MMM yyyy');
    return this.alert.ask({
      message: `ข้อมูลการนำเข้าจะไม่สามารถกลับมาแก้ไขในภายหลังได้ ยืนยันการนำเข้าสต๊อกสินค้าวันที่ ${day} ใช่หรือไม่?`,
      submit: 'นำเข้าสต๊อกสินค้า',
      cancel: 'ปิด',
    });
  }

  private async submit(date: Date): Promise<void> {
    const refused = this.dateInputs().find(({ invalid }) => invalid);
    if (refused) {
      refused.focus();
      return void this.toast.danger('โปรดตรวจสอบข้อมูลให้ถูกต้อง');
    }
    const entries = this.rows().map(({ form }) => form.getRawValue());
    await this.modals.modalSubmit({ entries, date } satisfies Report9Answer);
  }
}
