/*
 * Edits the label and receipt settings of one branch in a single form. Two things arrive
 * independently: the stored settings through load, and on the desktop the lists of printers and
 * ports, requested by the constructor. Both are kept in signals, and the computed lists merge them
 * again when either changes, so their order doesn't matter. What is saved is built from the raw
 * form values together with those merged lists.
 */
import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { DesktopBridge } from '../../platform/host';
import {
  type ChosenPrinter,
  type LabelPrintConfig,
  PrintServices,
  ReceiptPaperSizes,
  type ReceiptPrintConfig,
} from '../../printouts';
import { LabelPaperSizes } from '../../widgets/label-papers';
import { TextField } from '../../widgets/text-fields';
import { type Choice, ChoiceField, SETTINGS_FORM, SettingsFormPage } from '../form';
import { type Port, SYSTEM_DEFAULT, portsWith, printersWith } from './device-lists';
import { MarginForm } from './margin-form';
import { createFormGroup, labelConfigOf, printValuesOf, receiptConfigOf } from './print-form';
import { SamplePrints } from './sample-prints';

/** How this computer prints labels and receipts at this branch, and how it opens the drawer. */
@Component({
  selector: 'sv-print-setting-page',
  imports: [SETTINGS_FORM, ChoiceField, MarginForm, TextField],
  providers: [SamplePrints],
  templateUrl: './print-setting-page.html',
  styleUrls: ['../form/settings-page.css', './print-setting-page.css'],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PrintSettingPage extends SettingsFormPage {
  readonly texts = 'device_setting';
  protected readonly view = 'printSetting';
  protected override readonly hasOwnerRule = false;
  readonly form = createFormGroup();

  protected readonly samples = inject(SamplePrints);
  protected readonly isDesktop = inject(DesktopBridge).isDesktopHost;
  private readonly printServices = inject(PrintServices);

  /**
   * Kept beside the form because the merged lists need the whole stored printer, while the form
   * holds just its name.
   */
  private readonly stored = signal<{ label?: LabelPrintConfig; receipt?: ReceiptPrintConfig }>({});
  /** Both are absent until the host has answered, or its time is up. */
  private readonly printers = signal<ChosenPrinter[] | undefined>(this.isDesktop ? undefined : [SYSTEM_DEFAULT]);
  protected readonly ports = signal<Port[] | undefined>(this.isDesktop ? undefined : []);
  /**
   * Labels and receipts have separate lists, as each adds its own stored printer when the host
   * doesn't list it.
   */
  private readonly labelPrinters = computed(() => printersWith(this.printers(), this.stored().label?.printer));
  private readonly receiptPrinters = computed(() => printersWith(this.printers(), this.stored().receipt?.printer));

  /**
   * An empty list counts as an answer too: it means that no printers were found, not that the page
   * is still waiting.
   */
  protected readonly arePrintersListed = computed(() => !!this.printers());
  protected readonly labelPrinterChoices = computed(() => this.printerChoices(this.labelPrinters()));
  protected readonly receiptPrinterChoices = computed(() => this.printerChoices(this.receiptPrinters()));
  /**
   * A stored port that is not attached stays selectable with a note. In a browser the list is
   * empty from the start, so a stored port gets that note at once.
   */
  protected readonly portChoices = computed(() =>
    portsWith(this.ports(), this.stored().receipt?.cashDrawerPortName).map(({ path, isNotFound }) =>
      this.deviceChoice(path, path, isNotFound),
    ),
  );
  protected readonly labelPapers = LabelPaperSizes.map(({ name }) => ({ value: name, text: name }));
  protected readonly receiptPapers = ReceiptPaperSizes.map(({ name }) => this.choice(name, name));
  /**
   * A stored size that is not among these, such as 7, stays in the form and is saved again unless
   * another is picked.
   */
  protected readonly labelFontSizes = [
    this.choice<number>(6, 'device_setting.normal_font'),
    this.choice<number>(8, 'device_setting.large_font'),
  ];
  protected readonly receiptFontScale = [
    this.choice<number>(1, 'device_setting.normal_font'),
    this.choice<number>(1.25, 'device_setting.large_font'),
    this.choice<number>(1.5, 'device_setting.extra_large_font'),
  ];

  constructor() {
    super();
    if (this.isDesktop) {
      // A print server or a driver that hangs keeps only its own list waiting.
      void this.app.getPrinters().then(printers => this.printers.set(printers));
      void this.app.getPortList().then(ports => this.ports.set(ports));
    } else {
      // Disabled controls keep their values, and the configs are read with getRawValue, so saving
      // in a browser doesn't wipe the drawer settings of the desktop. The reset in load passes
      // plain values, which leave the controls disabled.
      this.form.controls.cashDrawerByUSB.disable();
      this.form.controls.cashDrawerCommand.disable();
    }
  }

  /**
   * Built anew at each read, so it contains edits that are not saved yet.
   */
  protected get labelConfig(): LabelPrintConfig {
    return labelConfigOf(this.form.getRawValue(), this.labelPrinters());
  }

  /**
   * Reads the receipt's own printer list; with the label's, an unplugged receipt printer could be
   * missing and be replaced by the default.
   */
  protected get receiptConfig(): ReceiptPrintConfig {
    return receiptConfigOf(this.form.getRawValue(), this.receiptPrinters());
  }

  /**
   * Both configs are read side by side, and nothing on the page changes unless both have arrived.
   */
  protected async load(): Promise<void> {
    const [label, receipt] = await Promise.all([
      this.printServices.getConfig('label', this.branchId),
      this.printServices.getConfig('receipt', this.branchId),
    ]);
    this.stored.set({ label, receipt });
    // A reset also marks the form as untouched, so freshly loaded values don't count as changes.
    this.form.reset(printValuesOf(label, receipt));
  }

  protected async save(): Promise<boolean> {
    // All three are taken before the first wait, so what is typed while the label is being written
    // doesn't slip into the receipt's settings.
    const { labelConfig, receiptConfig, branchId } = this;
    // The writes run one after the other; if this one fails, the receipt's settings are left as
    // they were.
    await this.printServices.updateConfig('label', branchId, labelConfig);
    await this.printServices.updateConfig('receipt', branchId, receiptConfig);
    return true;
  }

  protected override successText(): string {
    return 'แก้ไขการตั้งค่าเครื่องพิมพ์สำเร็จ';
  }

  private choice<Value>(value: Value, key: string): Choice<Value> {
    return { value, text: this.i18n.text(key) };
  }

  /**
   * The value is the bare name, by which the config finds the printer again, while the display
   * name is for the eye. A default printer named 'slips' reads 'slips (DEFAULT)'; for others the
   * trim removes the blank left at the end.
   */
  private printerChoices(printers: readonly ChosenPrinter[]): Choice<string>[] {
    return printers.map(({ name = '', displayName, isDefault, isNotFound }) =>
      this.deviceChoice(name, `${displayName || name} ${isDefault ? '(DEFAULT)' : ''}`.trim(), isNotFound),
    );
  }

  /**
   * The note goes into the text alone. 'COM3' remains the value of a missing port, so it is saved
   * unchanged.
   */
  private deviceChoice(value: string, text: string, isNotFound = false): Choice<string> {
    return { value, text: isNotFound ? `${text} — ${this.i18n.text('device_setting.not_found_device')}` : text };
  }
}
