/*
 * Edits what the slip of a sale carries and keeps a sample in step with the typing. A stored
 * record passes through optionsOf into the loaded signal and from there into the form, whose
 * changes come back as the typed signal. The settings signal lays typed over loaded, and the
 * sample's shop, the choice of a PromptPay code and the record to store all read that one result.
 */
import { ChangeDetectionStrategy, Component, computed, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup } from '@angular/forms';
import { EReceipt, promptPayPayload } from '../../printouts';
import { type FieldRules, TextField, textControls } from '../../widgets/text-fields';
import { InputMask, SETTINGS_FORM } from '../form';
import { SAMPLE_BILL_PRICES, SAMPLE_CUSTOMER, createReceiptMockup } from '../printing/samples';
import { type BranchRecord, RECEIPT_SETTINGS, optionsOf } from './branch-settings';
import { BranchSettingsPage } from './branch-settings-page';

/**
 * The rules are spread last, so a field can replace the minimum of 4 or any other default.
 * field('pos_id', 'pos_id', 60) gives the label receipt_setting.pos_id, a min of 4 and a max of
 * 60.
 */
const field = (label: string, faults: string, max: number, rules: Partial<FieldRules> = {}): FieldRules => ({
  label: `receipt_setting.${label}`,
  faults: `receipt_setting.invalid_form.*_${faults}`,
  min: 4,
  max,
  ...rules,
});

const FIELDS = {
  posId: field('pos_id', 'pos_id', 60),
  receiptMessage: field('receipt_message_label', 'receipt_message', 120, { kind: 'lines' }),
  qrName: field('promptpay_name_label', 'promptpay_name', 32),
  qrCode: field('phone_number_promptpay_label', 'qrcode', 24, {
    kind: 'digits',
    note: 'receipt_setting.phone_number_promptpay_note',
  }),
  refQRCode: field('ref_code', 'ref_code', 32, { note: 'receipt_setting.shop_ref_code' }),
  rawQRCode: field('raw_qrcode_promptpay_label', 'raw_qrcode', 600, {
    kind: 'lines',
    note: 'receipt_setting.raw_qrcode_promptpay_note',
  }),
};

/**
 * A function, because each switch needs a control of its own. With nonNullable a reset without a
 * value goes back to false, not to null.
 */
const option = () => new FormControl(false, { nonNullable: true });

/** What the slip of a sale shows, with a sample that follows the form. */
@Component({
  selector: 'sv-receipt-setting-page',
  imports: [SETTINGS_FORM, TextField, InputMask, EReceipt],
  templateUrl: './receipt-setting-page.html',
  styleUrls: ['../form/settings-page.css', './receipt-setting-page.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ReceiptSettingPage extends BranchSettingsPage {
  readonly texts = 'receipt_setting';
  protected readonly view = 'posSetting';
  readonly form = new FormGroup({
    displayCustomerInfo: option(),
    displayStockInfo: option(),
    displayQRCode: option(),
    displayQRCodeWhenQRCodePaymentChannel: option(),
    ...textControls(FIELDS),
  });

  protected readonly fields = FIELDS;
  protected readonly promptPayMask = '###-#######';
  protected readonly receipt = createReceiptMockup(new Date(), SAMPLE_CUSTOMER);
  protected readonly billPrices = SAMPLE_BILL_PRICES;

  private readonly loaded = signal(RECEIPT_SETTINGS);
  /**
   * Undefined until the form first emits; spreading undefined adds nothing, so settings then rests
   * on loaded alone. It must stay below form, which it reads while the instance is built.
   */
  private readonly typed = toSignal(this.form.valueChanges);
  /** The whole group as it would be stored now. */
  protected readonly settings = computed(() => optionsOf(RECEIPT_SETTINGS, { ...this.loaded(), ...this.typed() }));
  /** An unfinished number gives no code on the slip, and a bank's own code goes before it. */
  protected readonly usesPromptPay = computed(
    () => !this.settings().rawQRCode && !!promptPayPayload(this.settings().qrCode),
  );
  /**
   * The settings come last and win over a profile key of the same name.
   */
  protected readonly shop = computed(() => this.profile() && { ...this.profile(), ...this.settings() });
  protected readonly logo = computed(() => String(this.profile()?.['avatar'] ?? ''));

  protected setFormGroupValues(record: BranchRecord): void {
    // Set before the reset, which reads it. The reset emits in turn, so typed drops the earlier
    // input.
    this.loaded.set(optionsOf(RECEIPT_SETTINGS, record));
    this.form.reset(this.loaded());
  }

  protected prepareData(): BranchRecord {
    return this.settings();
  }
}
