import {
  DestroyRef,
  Directive,
  computed,
  effect,
  inject,
  signal,
  untracked,
  type OnInit,
  type Signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { Store } from '@ngrx/store';
import { format } from 'date-fns';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { PdfPreviewService } from '../../documents';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { PrintServices, type PriceTagPrintConfig } from '../../printouts';
import { InventoryServices } from '../../services/products';
import { StockInventoryServices } from '../../services/stock';
import { selectSelectedItems } from '../../store';
import { showsFaults } from '../../widgets/text-fields';
import { shelfUnits, type Product, type ShelfUnit } from './shelf-goods';

/** Keys within the page's group of texts. */
type Heading = { title?: string; subtitle?: string };

/** What a page of labels offers. The names of its fields are those of its print config. */
export interface SheetSettings {
  kind: 'priceTag' | 'barcode';
  /** The group of its texts. */
  texts: string;
  heading: Heading;
  /** A choice is stored whole, and found again by its name. */
  choices: { name: string; label: string; fault: string; options: readonly { name: string; isDefault?: boolean }[] }[];
  /** One without a label is stored and not shown. */
  numbers: { name: string; label?: string; min: number; max: number; start: number }[];
  sections: (Heading & { switches: SheetSwitch[] })[];
}

/** Stored as `content_` and its name. */
export interface SheetSwitch {
  name: string;
  label: string;
  note: string;
  start: boolean | 'always';
}

type Values = Record<string, unknown>;

const MOST_PICKED = 20;

/** A page that prints a label for every unit of the picked products, or of all, and remembers its settings. */
@Directive()
export abstract class SheetPage implements OnInit {
  abstract readonly settings: SheetSettings;

  readonly form = new FormGroup<Record<string, FormControl>>({});
  /** The form's values, once the stored ones are read. */
  readonly values = signal<Values | undefined>(undefined);
  readonly selectedItems = signal<ShelfUnit[]>([]);
  readonly isPrinting = signal(false);
  /** The switches by their own names. */
  readonly itemContents: Signal<Record<string, boolean>> = computed(() =>
    Object.fromEntries(this.switches.map(({ name }) => [name, this.values()?.[`content_${name}`] === true])),
  );

  protected readonly printing = inject(PrintServices);
  protected readonly products = inject(InventoryServices);
  protected readonly toast = inject(ToastService);
  protected readonly i18n = inject(I18nService);
  private readonly alerts = inject(AlertServices);
  private readonly app = inject(AppServices);
  private readonly spinner = inject(SpinnerService);
  private readonly preview = inject(PdfPreviewService);
  private readonly stock = inject(StockInventoryServices);
  private readonly owner = inject(DestroyRef);
  private readonly picked = inject(Store).selectSignal(selectSelectedItems);

  constructor() {
    effect(() => {
      const picked = this.picked();
      untracked(() => this.unitsOf(picked)).then(
        units => picked === this.picked() && this.selectedItems.set(units),
        (error: unknown) => this.fail(error),
      );
    });
  }

  protected abstract printPicked(units: ShelfUnit[]): Promise<void>;

  protected abstract printAll(): Promise<void>;

  ngOnInit(): void {
    void this.printing
      .getConfig(this.settings.kind, this.branchId)
      .then(stored => this.createFormGroup(stored as Values));
  }

  async submit(): Promise<void> {
    if (this.isPrinting() || !this.values()) return;
    if (showsFaults(this.form)) return void this.toast.danger(this.text('toast.fail'));
    this.isPrinting.set(true);
    try {
      // Prices and lots are read anew: the sample may have stood there for a while.
      const units = await this.unitsOf(this.picked());
      if (units.length > MOST_PICKED) void this.toast.danger(this.text('toast.max', { value: MOST_PICKED }));
      else if (units.length) await this.printPicked(units);
      else if (await this.ask(this.text('alert.message'), this.text('alert.submit'))) await this.printAll();
    } catch (error) {
      this.fail(error);
    } finally {
      this.isPrinting.set(false);
    }
  }

  protected async unitsOf(products: readonly Product[]): Promise<ShelfUnit[]> {
    const ids = products.map(({ _id }) => _id);
    const [prices, lots] = await Promise.all([this.products.getItemPrices(ids), this.stock.getNormalStocks(ids)]);
    return shelfUnits(products, prices, lots, this.branchId);
  }

  /** Under the busy sign, which shows how far the work has come. */
  protected whileBusy<Result>(work: (tell: (progress: string) => void) => Promise<Result>): Promise<Result> {
    return this.spinner.during(tell => work(progress => tell(`กำลังเตรียม ${progress}`)));
  }

  /** A page that has been left asks nothing, and takes that for a no. */
  protected async ask(message: string, submit: string): Promise<boolean> {
    return !this.owner.destroyed && this.alerts.ask({ message, submit });
  }

  /** Ends when the preview has closed. A page that has been left shows none. */
  protected async present(sheet: Blob, title: string, ...further: string[]): Promise<void> {
    if (this.owner.destroyed) return;
    const fileName = `${[title, format(new Date(), 'd/MM/yy HH:mm'), ...further].join('_')}.pdf`;
    await this.preview.present({ fileName, pdf: sheet });
  }

  /** The chosen entry of a list. */
  protected chosen<Option extends { name: string }>(name: string, options: readonly Option[]): Option | undefined {
    return options.find(option => option.name === this.values()?.[name]);
  }

  private get branchId(): string {
    return this.app.branch?._id || MAIN_BRANCH;
  }

  private get switches(): SheetSwitch[] {
    return this.settings.sections.flatMap(({ switches }) => switches);
  }

  private createFormGroup(stored: Values): void {
    if (this.owner.destroyed) return;
    const { choices, numbers } = this.settings;
    for (const { name, options } of choices) {
      const storedName = (stored[name] as { name?: string } | undefined)?.name;
      const option = options.find(option => (storedName ? option.name === storedName : option.isDefault));
      this.form.addControl(name, new FormControl(option?.name, Validators.required));
    }
    for (const { name, min, max, start } of numbers) {
      const rules = [Validators.required, Validators.min(min), Validators.max(max)];
      this.form.addControl(name, new FormControl(typeof stored[name] === 'number' ? stored[name] : start, rules));
    }
    for (const { name, start } of this.switches) {
      const value = start === 'always' || (stored[`content_${name}`] ?? start) === true;
      this.form.addControl(`content_${name}`, new FormControl({ value, disabled: start === 'always' }));
    }
    this.values.set(this.form.getRawValue());
    this.form.valueChanges.pipe(takeUntilDestroyed(this.owner)).subscribe(() => this.remember());
  }

  private remember(): void {
    const { kind, choices, numbers } = this.settings;
    const config: Values = this.form.getRawValue();
    this.values.set({ ...config });
    for (const { name, options } of choices) config[name] = this.chosen(name, options) ?? {};
    for (const { name } of numbers) config[name] ??= '';
    // The service has logged a failure; the settings still hold for this print.
    this.printing.updateConfig(kind, this.branchId, config as PriceTagPrintConfig).catch(() => undefined);
  }

  private text(key: string, values?: Values): string {
    return this.i18n.text(`${this.settings.texts}.${key}`, values);
  }

  private fail(error: unknown): void {
    Logger.error('labels not made', error);
    void this.toast.danger(this.i18n.text('app.something_wrong'));
  }
}
