/*
 * Holds the controls of a customer and of a first drug allergy, fills them from a record and hands
 * the values back in two parts, customer and allergy. The record follows the customer input until
 * clearForm empties it, and a change of it refills the controls through an effect. Validity of the
 * drug depends on its two sibling fields, so their changes trigger its check. Submitting is left
 * to the host by an event, while deleting also dispatches to the store.
 */
import {
  ChangeDetectionStrategy,
  Component,
  effect,
  inject,
  input,
  linkedSignal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { ReactiveFormsModule } from '@angular/forms';
import { IonButton, IonIcon } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { chevronDown } from 'ionicons/icons';
import { map, merge } from 'rxjs';
import { ALLERGY_SERIOUSNESS, CUSTOMER_TYPES, WALK_IN } from '../../core/records';
import { AlertServices } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { type CustomerRecord, type Duplicate, PartyDuplicates } from '../../services/people';
import { CustomerActions } from '../../store';
import { AvatarUploader } from '../avatar-uploader';
import { ProductSelector } from '../common-names';
import { CUSTOMER_FORM_FIELDS, PartyForm } from '../party-form';
import { TextField, textControl, textControls } from '../text-fields';
import { type AllergyEntry, allergyEntry, lacksDrug } from './allergy-entry';

addIcons({ chevronDown });

type AllergyField = 'drugAllergy' | 'drugAllergySeriousness' | 'drugAllergySymptom';
type FieldName = keyof typeof CUSTOMER_FORM_FIELDS | AllergyField | 'avatar' | 'customerType';

export type CustomerValues = Record<Exclude<FieldName, AllergyField>, string>;

/** A second Enter within so many milliseconds is a bounce of the key. */
const ENTER_BOUNCE = 150;

/** The form of a customer; a new one can be given a first drug allergy. */
@Component({
  selector: 'sv-customer-form',
  imports: [AvatarUploader, IonButton, IonIcon, ProductSelector, ReactiveFormsModule, TextField, TranslatePipe],
  host: { '(keydown)': 'onKey($event)' },
  templateUrl: './customer-form.html',
  styleUrl: '../party-form/party-form.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CustomerForm extends PartyForm<FieldName> {
  readonly customer = input<(CustomerRecord & { _id?: string }) | null>();
  /** Shows the fields of the first allergy. */
  readonly drugAllergy = input(true);

  protected readonly fields = CUSTOMER_FORM_FIELDS;
  protected readonly customerTypes = CUSTOMER_TYPES;
  protected readonly seriousnesses = ALLERGY_SERIOUSNESS;
  /**
   * The events stream also reports touching, which a stream of values or statuses would miss. An
   * empty drug that is required therefore shows as faulty only once the field has been touched.
   */
  protected readonly isDrugFaulty = toSignal(
    this.controls.drugAllergy.events.pipe(
      map(() => this.controls.drugAllergy.invalid && this.controls.drugAllergy.touched),
    ),
    { initialValue: false },
  );

  /**
   * A writable copy of the input: clearForm can empty it without the host, and the next customer
   * from the host replaces it again.
   */
  private readonly record = linkedSignal(this.customer);
  private readonly drugField = viewChild(ProductSelector);
  private readonly alerts = inject(AlertServices);
  private readonly duplicates = inject(PartyDuplicates);
  private readonly i18n = inject(I18nService);
  private readonly store = inject(Store);
  /**
   * Minus infinity puts the first Enter infinitely far from a previous one, so it never counts as
   * a bounce.
   */
  private lastEnter = -Infinity;

  constructor() {
    // The field initialisers of this class run after super returns, and isDrugFaulty already needs
    // the controls passed here.
    super({
      avatar: textControl(),
      customerType: textControl({ required: true }),
      drugAllergy: textControl(),
      drugAllergySeriousness: textControl(),
      ...textControls(CUSTOMER_FORM_FIELDS),
    });
    const { drugAllergy: drug, drugAllergySymptom: symptom, drugAllergySeriousness: seriousness } = this.controls;
    drug.addValidators(() =>
      lacksDrug(drug.value ?? '', symptom.value, seriousness.value) ? { required: true } : null,
    );
    // Angular runs a validator when its own control is updated, so a symptom typed beside an empty
    // drug would go unnoticed without this. With onlySelf the parent is not updated from here; the
    // change that set this off does that afterwards.
    merge(symptom.valueChanges, seriousness.valueChanges)
      .pipe(takeUntilDestroyed())
      .subscribe(() => drug.updateValueAndValidity({ onlySelf: true }));
    effect(() => {
      this.record();
      // Only the record may trigger a refill. If signals read while filling were tracked too, a
      // change of theirs would overwrite what the user has typed.
      untracked(() => this.setFormValues());
    });
  }

  setFormValues(): void {
    const customer = this.record();
    // A missing type, or one that is not in the list, becomes WALK_IN, so the required control
    // gets a listed choice.
    const isListed = CUSTOMER_TYPES.some(({ value }) => value === customer?.customerType);
    this.fill(customer?._id, { ...customer, customerType: isListed ? customer?.customerType : WALK_IN });
  }

  override clearForm(): void {
    // The record has to go first, or setFormValues would bring the old customer back. The direct
    // call there is needed as well: if the record was already undefined, setting it changes
    // nothing and the effect stays quiet.
    this.record.set(undefined);
    super.clearForm();
    this.setFormValues();
  }

  getData(): CustomerValues {
    const { drugAllergy, drugAllergySeriousness, drugAllergySymptom, ...customer } = this.values;
    return customer;
  }

  getDrugAllergyValue(): AllergyEntry | null {
    const { drugAllergy, drugAllergySymptom, drugAllergySeriousness } = this.values;
    // While the allergy fields are hidden the answer is null, whatever their controls still hold.
    return this.drugAllergy() ? allergyEntry(drugAllergy, drugAllergySymptom, drugAllergySeriousness) : null;
  }

  /** Rejects when the customers can't be read. */
  invalidExistCustomer(exceptId?: string): Promise<Duplicate | false> {
    return this.duplicates.find('customers', this.getData(), exceptId);
  }

  /**
   * Passing true skips the question. The host hears onDelete before the action is dispatched, so
   * that event does not mean that the deletion has succeeded.
   */
  async delete(confirmed = false): Promise<void> {
    const customer = this.record();
    if (!customer?._id) return;
    const text = (key: string) => this.i18n.text(`customer.form.confirm.${key}`);
    const question = { message: text('message'), submit: text('submit'), danger: true };
    if (!confirmed && !(await this.alerts.ask(question))) return;
    this.onDelete.emit({});
    // Naming _id again makes it required in the type; the spread alone would leave it optional.
    this.store.dispatch(CustomerActions.deleteCustomer({ customer: { ...customer, _id: customer._id } }));
  }

  protected onKey(event: KeyboardEvent): void {
    if (!this.isEnterInField(event) || event.target.type === 'tel') return;
    // The distance is taken from the previous Enter, even if that one was a bounce. Presses at
    // 1000, 1100 and 1200 ms submit once, as both later ones come within 150 ms.
    const isBounce = event.timeStamp - this.lastEnter < ENTER_BOUNCE;
    this.lastEnter = event.timeStamp;
    // Enter in the drug field moves on instead of submitting. Its time has been noted by now, so a
    // bounce that lands in the symptom field does not submit the form.
    if (event.target === this.drugField()?.target) this.fieldNamed('drugAllergySymptom')?.focus();
    else if (!isBounce) this.onSubmit.emit(event);
  }
}
