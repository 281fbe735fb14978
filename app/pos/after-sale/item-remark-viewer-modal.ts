/*
 * Lets the user edit the label of one product in a form that is filled once, when the dialog
 * starts, from the line and the content passed in. From there the form is the only state: printing
 * and submitting both check it first and then read the label out of it. Printing leaves the dialog
 * open and returns nothing to the opener, while submitting hands the edited content back through
 * `ModalService`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type OnInit,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark, chevronBack, printOutline } from 'ionicons/icons';
import type { ItemContent, Party } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import type { DocumentLine } from '../../core/documents';
import { PLACEHOLDER_PICTURE } from '../../core/records';
import { ToastService } from '../../platform/alerts';
import { ModalService } from '../../platform/dialogs';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import {
  CounterPrinting,
  LabelForm,
  type Pharmacist,
  PrintServices,
  createLabelFormGroup,
  dispensing,
  fillLabelForm,
  labelFormContent,
  labelHeader,
  labelToEdit,
} from '../../printouts';

addIcons({ checkmark, chevronBack, printOutline });

export type ItemLabelAnswer = { itemContent: ItemContent };

/** The drug label of one product before it is sold: to be corrected, printed at once, or kept for its line. */
@Component({
  selector: 'sv-item-remark-viewer-modal',
  imports: [IonButton, IonIcon, IonSpinner, TranslatePipe, LabelForm],
  templateUrl: './item-remark-viewer-modal.html',
  styleUrl: './item-remark-viewer-modal.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemRemarkViewerModal implements OnInit {
  readonly item = input.required<DocumentLine>();
  /** What the sale screen holds for this product and unit. */
  readonly content = input<ItemContent | null>();
  readonly customerName = input<string | undefined>('');

  protected readonly form = createLabelFormGroup();
  protected readonly isPrinting = signal(false);
  /**
   * An empty address means that the product has no picture of its own, so the cache's placeholder
   * never reaches the template as if it were one.
   */
  protected readonly pictureURL = computed(() => {
    const address = PictureCache.GetProductPicture(this.item()._id ?? '');
    return address === PLACEHOLDER_PICTURE ? '' : address;
  });

  /**
   * A required view child throws when it is read before the view exists, so `invalid` may be
   * called from user actions but not from `ngOnInit`.
   */
  private readonly labelForm = viewChild.required(LabelForm);
  private readonly app = inject(AppServices);
  private readonly i18n = inject(I18nService);
  private readonly modals = inject(ModalService);
  private readonly printing = inject(CounterPrinting);
  private readonly printServices = inject(PrintServices);
  private readonly toast = inject(ToastService);

  /**
   * Inputs have no values yet while the fields are being initialised, so the form is created empty
   * there and filled here.
   */
  ngOnInit(): void {
    fillLabelForm(this.form, labelToEdit(this.item(), this.content()));
  }

  protected async print(): Promise<void> {
    // The busy check comes first, so a second click during printing neither prints again nor shows
    // the toast of `invalid`.
    if (this.isPrinting() || this.invalid()) return;
    this.isPrinting.set(true);
    try {
      // Branch, user and label are taken before the settings are waited for; what is typed in the
      // meantime doesn't reach this print.
      const { branch, user } = this.app;
      const content = labelFormContent(this.form);
      const config = await this.printServices.getConfig('label', branch?._id);
      const dispensed = dispensing(this.customerName(), config, (user ?? {}) as Pharmacist, new Date());
      // The dispensing details are spread last and win over fields of the same name from the form.
      await this.printing.printLabels([{ ...content, ...dispensed }], labelHeader((branch ?? {}) as Party), config);
    } finally {
      // Also runs when reading the settings or printing fails; otherwise the flag would block
      // every later print from this dialog.
      this.isPrinting.set(false);
    }
  }

  /** Whoever has taken the trouble to write a label wants it printed after payment. */
  protected submit(): void {
    if (this.invalid()) return;
    // The two flags come after the form's content so that they hold whatever the form says.
    // `SalePapers.open` prints only labels with `isPrintLabelAfterPaid` by itself.
    const itemContent = { ...labelFormContent(this.form), isPrintLabelAfterPaid: true, hasUpdate: true };
    void this.modals.modalSubmit({ itemContent } satisfies ItemLabelAnswer);
  }

  protected close(): void {
    void this.modals.modalEscape();
  }

  /**
   * Not a plain check: it also tells the user by a toast, so call it once for each action.
   */
  private invalid(): boolean {
    const isInvalid = this.labelForm().invalid();
    if (isInvalid) void this.toast.danger(this.i18n.text('item_remark_viewer.invalid_form'));
    return isInvalid;
  }
}
