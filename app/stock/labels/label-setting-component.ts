/*
 * Edits and prints the drug label of the first picked product, and keeps the paper, pharmacist and
 * licence in the branch's label settings. Three sources fill the page: begin puts in the stored
 * settings once they are read, an effect refills the drug texts on each new pick, and the user
 * types over both. submit waits for the expiry still being read, then print joins the two forms
 * into one printout. Saving runs on a pause in typing and once more when the page closes. Until
 * config is set, neither printing nor saving does anything.
 */
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  effect,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { Store } from '@ngrx/store';
import { debounceTime } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { dateInWords } from '../../core/utils';
import { ToastService } from '../../platform/alerts';
import { AppServices, DesktopBridge } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import {
  LabelForm,
  PrintServices,
  createLabelFormGroup,
  fillLabelForm,
  labelFormContent,
  labelHeader,
  labelPrintout,
  type LabelPrintConfig,
} from '../../printouts';
import type { ItemRow } from '../../services/products';
import { StockInventoryServices } from '../../services/stock';
import { selectSelectedItems } from '../../store';
import { ChoiceField } from '../../widgets/choice-field';
import { DatepickerInput } from '../../widgets/dates';
import { DEFAULT_LABEL_PAPER, LabelPaperSizes } from '../../widgets/label-papers';
import { InputNumber } from '../../widgets/number-input';
import { FormEnter, PageBar } from '../../widgets/page-parts';
import { SharedFormsModule, SharedListModule } from '../../widgets/shared';
import { FormField, showsFaults, textControl } from '../../widgets/text-fields';
import { findEXP, productLabel } from './product-label';

const TEXTS = 'inventory.label_setting';
/** A name is kept once the typing has paused. */
const TYPING_PAUSE = 1000;
/**
 * Taken out of the product's name before it becomes part of a print job's name. Spaces and letters
 * stay: 'Para 500 mg (10%)' becomes 'Para 500 mg 10'.
 */
const UNSAFE_IN_JOB_NAME = /[&/\\#,+()$~%.'":*?<>{}]/g;

/**
 * The settings this page writes back. The names must match controls of form, since
 * saveLabelConfigIfChanged uses them to look up each control's validity.
 */
type Kept = Pick<LabelPrintConfig, 'paper' | 'content_from' | 'content_license_no'>;

/** The drug label of one product, outside a sale. Paper, pharmacist and licence then hold for the counter too. */
@Component({
  selector: 'sv-label-setting-component',
  imports: [
    SharedListModule,
    SharedFormsModule,
    ChoiceField,
    DatepickerInput,
    FormEnter,
    FormField,
    InputNumber,
    LabelForm,
    PageBar,
  ],
  templateUrl: './label-setting-component.html',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LabelSettingComponent {
  /**
   * Everything but the drug texts. The paper control holds the name of a size, which the kept
   * getter turns back into the whole record.
   */
  protected readonly form = new FormGroup({
    paper: new FormControl<string | undefined>(undefined, { nonNullable: true, validators: Validators.required }),
    num: new FormControl(1, [Validators.required, Validators.min(1), Validators.max(20)]),
    content_date: new FormControl<string | null>(new Date().toISOString()),
    content_to: textControl({ max: 40 }),
    content_from: textControl({ max: 40 }),
    content_license_no: textControl({ max: 60 }),
  });
  /**
   * Held apart from form, so that a new product or an edited dose doesn't set off the delayed
   * saving.
   */
  protected readonly content = createLabelFormGroup();
  protected readonly papers = LabelPaperSizes.map(({ name }) => ({ value: name, text: name }));
  /**
   * Undefined until the stored settings are read, which holds back both submit and saving.
   */
  protected readonly config = signal<LabelPrintConfig | undefined>(undefined);
  protected readonly isPrinting = signal(false);
  protected readonly isDesktopHost = inject(DesktopBridge).isDesktopHost;

  private readonly labelForm = viewChild(LabelForm);
  private readonly dateInput = viewChild(DatepickerInput);
  private readonly app = inject(AppServices);
  private readonly printing = inject(PrintServices);
  private readonly stock = inject(StockInventoryServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly picked = inject(Store).selectSignal(selectSelectedItems);
  private readonly branchId = this.app.branch?._id || MAIN_BRANCH;
  /**
   * What storage was last given, against which the next save is compared.
   */
  private savedLabelConfig: Kept = {};
  /**
   * The latest run of show, which submit waits for. Without it a quick print could leave before
   * the expiry is filled in.
   */
  private expiryRead: Promise<void> = Promise.resolve();

  constructor() {
    void this.printing.getConfig('label', this.branchId).then(config => this.begin(config));
    // The patch in begin comes through here too, but by then savedLabelConfig equals the form and
    // nothing is sent.
    this.form.valueChanges
      .pipe(debounceTime(TYPING_PAUSE), takeUntilDestroyed())
      .subscribe(() => this.saveLabelConfigIfChanged());
    // Closing the page drops a value that still waits for the pause, so what was typed in the last
    // second is saved here.
    inject(DestroyRef).onDestroy(() => this.saveLabelConfigIfChanged());
    effect(() => {
      const [product] = this.picked();
      // Untracked, so that signals read inside show don't become reasons to fill the form again
      // and overwrite what was typed. Only a change of the picked products does that.
      this.expiryRead = untracked(() => this.show(product));
    });
  }

  protected async submit(): Promise<void> {
    const config = this.config();
    if (this.isPrinting() || !config) return;
    // The array is built in full, so all three checks run even when the first finds a fault. A
    // child that isn't rendered gives undefined, which doesn't count as one.
    const faults = [showsFaults(this.form), this.dateInput()?.invalid, this.labelForm()?.invalid()];
    if (faults.includes(true)) return this.refuse(`${TEXTS}.toast.invalid`);
    if (!this.picked().length) return this.refuse(`${TEXTS}.toast.min`);
    this.isPrinting.set(true);
    try {
      // isPrinting is already set here, so a second submit during this wait returns at once.
      await this.expiryRead;
      // The paper comes from the form, because config still holds the one that was read at the
      // start.
      await this.print({ ...config, paper: this.kept.paper });
    } catch (error) {
      Logger.error('label not printed', error);
      this.refuse(`${TEXTS}.toast.unknown`);
    } finally {
      this.isPrinting.set(false);
    }
  }

  /**
   * Paper is one of the records in LabelPaperSizes, so equal choices are the same object and can
   * be compared with !==.
   */
  private get kept(): Kept {
    const { paper, content_from, content_license_no } = this.form.getRawValue();
    return { paper: LabelPaperSizes.find(({ name }) => name === paper), content_from, content_license_no };
  }

  /**
   * A stored value wins over the user's own name and licence. A stored paper that is no longer
   * among the sizes leaves the field empty, and the required check then asks for a choice.
   */
  private begin(config: LabelPrintConfig): void {
    const user = this.app.user as { pharmacistName?: string; licenseNo?: string } | undefined;
    this.form.patchValue({
      paper: config.paper?.name
        ? LabelPaperSizes.find(({ name }) => name === config.paper?.name)?.name
        : DEFAULT_LABEL_PAPER.name,
      content_from: config.content_from || user?.pharmacistName || '',
      content_license_no: config.content_license_no || user?.licenseNo || '',
    });
    // Taken from the filled form rather than from config, so that defaults put in here don't count
    // as changes.
    this.savedLabelConfig = this.kept;
    this.config.set(config);
  }

  /** The texts at once, so that one product's name never stands over another's dose; the expiry when it is read. */
  private async show(product: ItemRow | undefined): Promise<void> {
    fillLabelForm(this.content, product && productLabel(product));
    if (!product) return;
    try {
      const exp = findEXP(product, await this.stock.getNormalStocks(product._id), this.branchId);
      // Another product may have been picked during the read; its label must not get this one's
      // expiry.
      if (exp && this.picked()[0] === product) this.content.controls.content_exp.setValue(exp);
    } catch (error) {
      Logger.error('lots not read', product._id, error);
      this.refuse(`${TEXTS}.toast.unknown`);
    }
  }

  private async print(config: LabelPrintConfig): Promise<void> {
    const { content_date, content_to, content_from, content_license_no, num } = this.form.getRawValue();
    const content = labelFormContent(this.content);
    const dispensed = {
      date: dateInWords(content_date, 'dd/MM/yyyy', ''),
      to: content_to,
      from: content_from,
      licenseNo: content_license_no,
    };
    const printout = await labelPrintout([{ ...content, ...dispensed }], labelHeader(this.app.branch ?? {}), config);
    // 'Amoxy/Clav 1 g' gives 'drug_label_AmoxyClav 1 g'. If no character of the name is left, the
    // job is just 'drug_label', without a trailing underscore.
    const name = ['drug_label', content.medicine.replace(UNSAFE_IN_JOB_NAME, '')].filter(Boolean).join('_');
    const outcome = await this.printing.send({ ...printout, name }, config.printer?.name, num || 1);
    // A failed job comes back as an outcome, not as an exception, so the catch in submit wouldn't
    // see it.
    if (!outcome.ok)
      this.refuse(outcome.reason === 'no-printer' ? 'pos.thankyou.label.no_printer' : `${TEXTS}.toast.unknown`);
  }

  /**
   * Sends the fields that differ from the last save and are valid. Changing the pharmacist alone
   * sends content_from alone; a name that is too long waits until it is shortened.
   */
  private saveLabelConfigIfChanged(): void {
    const { kept } = this;
    const changed = (Object.keys(kept) as (keyof Kept)[]).filter(
      field => kept[field] !== this.savedLabelConfig[field] && this.form.controls[field].valid,
    );
    // Before the settings are read the form is still blank, and saving it would overwrite what is
    // stored.
    if (!this.config() || !changed.length) return;
    const changes = Object.fromEntries(changed.map(field => [field, kept[field]]));
    // Noted before the write has finished, so that closing the page meanwhile doesn't send the
    // same changes twice.
    Object.assign(this.savedLabelConfig, changes);
    // The service has logged a failure; what is typed still holds for this label.
    this.printing.updateConfig('label', this.branchId, changes).catch(() => undefined);
  }

  private refuse(key: string): void {
    void this.toast.danger(this.i18n.text(key));
  }
}
