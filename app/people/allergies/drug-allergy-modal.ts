/*
 * Holds the form in which an allergy of a customer is added, changed or deleted; whether
 * `drugAllergy` is given decides between adding and changing. Submitting and deleting both run
 * through `saving`, and both end in `finish`, which sets `isDone`, closes the dialog and shows a
 * toast. When storing fails, `isDone` stays false and the dialog stays open, so the user can try
 * again. The tab that opens this dialog reads its list anew however it closes, so it doesn't
 * depend on the answer.
 */
import { ChangeDetectionStrategy, Component, inject, input, viewChild, type OnInit } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormGroup } from '@angular/forms';
import { addIcons } from 'ionicons';
import { chevronDown } from 'ionicons/icons';
import { kebabCase } from '../../../contracts/rules';
import { ALLERGY_SERIOUSNESS } from '../../core/records';
import { AlertServices, ToastService } from '../../platform/alerts';
import { whenShown } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import { CustomerServices, type StoredAllergy } from '../../services/people';
import { ProductSelector } from '../../widgets/common-names';
import { FormEnter, PageBar, Saving } from '../../widgets/page-parts';
import { CUSTOMER_FORM_FIELDS } from '../../widgets/party-form';
import { dialogCloser } from '../../widgets/party-parts';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { TextField, showFaults, textControl, trimmed } from '../../widgets/text-fields';
import type { Person } from '../party-kinds';

addIcons({ chevronDown });

/** Adds an allergy to a customer, or changes or deletes one. The drug of an entry never changes. */
@Component({
  selector: 'sv-drug-allergy-modal',
  imports: [SharedCommonModule, SharedFormsModule, FormEnter, PageBar, ProductSelector, TextField],
  templateUrl: './drug-allergy-modal.html',
  styleUrl: '../../widgets/party-form/party-form.css',
  styles: '.sv-heading > p { flex: none }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DrugAllergyModal implements OnInit {
  readonly customer = input.required<Person>();
  /**
   * Left out for a new allergy.
   */
  readonly drugAllergy = input<StoredAllergy>();

  protected readonly seriousnesses = ALLERGY_SERIOUSNESS;
  protected readonly symptomRules = CUSTOMER_FORM_FIELDS.drugAllergySymptom;
  protected readonly form = new FormGroup({
    drugAllergy: textControl(),
    seriousness: textControl({ required: true }),
    symptom: textControl(this.symptomRules),
  });
  protected readonly saving = new Saving();
  protected readonly close = dialogCloser<{ deleted?: true }>();

  private readonly alerts = inject(AlertServices);
  private readonly customers = inject(CustomerServices);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  /**
   * The fields exist only once the view is rendered. Reading these queries earlier, such as in the
   * constructor itself, throws.
   */
  private readonly drugField = viewChild.required(ProductSelector);
  private readonly symptomField = viewChild.required(TextField);
  /**
   * The state of a form control is no signal. This one changes with each event of the form, which
   * lets an OnPush view notice it.
   */
  private readonly lastEvent = toSignal(this.form.events);
  private isDone = false;

  /**
   * The validator is added before `ngOnInit` resets the form, and that reset is what first applies
   * it.
   */
  constructor() {
    // A name of marks alone gives no keyword, and would never warn.
    this.form.controls.drugAllergy.addValidators(({ value }) => (kebabCase(value ?? '') ? null : { required: true }));
    whenShown(() => (this.drugAllergy() ? this.symptomField().element : this.drugField().target)?.focus());
  }

  /**
   * `reset` fills in the values and leaves the form pristine and untouched. A disabled control
   * takes no part in validation, so a stored name that gives no keyword doesn't keep its entry
   * from being changed.
   */
  ngOnInit(): void {
    const { name, seriousness, symptom } = this.drugAllergy() ?? {};
    this.form.reset(trimmed({ drugAllergy: name, seriousness, symptom }));
    if (this.drugAllergy()) this.form.controls.drugAllergy.disable();
  }

  /**
   * Reads `lastEvent` only to depend on it. A field counts as faulty once it has been both edited
   * and left, so a fresh form shows no faults.
   */
  protected isFaulty(name: 'drugAllergy' | 'seriousness'): boolean {
    this.lastEvent();
    const { invalid, dirty, touched } = this.form.controls[name];
    return invalid && dirty && touched;
  }

  /**
   * Enter in the drug field leads on to the symptom; in another field it submits.
   */
  protected onEnter({ target }: Event): void {
    if (target === this.drugField().target) this.symptomField().element?.focus();
    else void this.submit();
  }

  protected submit(): Promise<void> {
    const stored = this.drugAllergy();
    return this.saving.run(stored ? 'changeAllergies' : 'recordPeople', async () => {
      // Checked inside the run, so that a submission that gets its turn after a successful one
      // does nothing.
      if (this.isDone) return;
      if (showFaults(this.form)) return void this.toast.danger('โปรดตรวจสอบข้อมูลให้ถูกต้อง');
      // `getRawValue` includes the disabled drug field, which `value` would leave out. The name is
      // split off here, so a change sends only seriousness, symptom and id.
      const { drugAllergy: name, ...details } = trimmed(this.form.getRawValue());
      if (stored) {
        const isSaved = await this.customers.updateDrugAllergy({ ...details, _id: stored._id });
        return isSaved ? this.finish('แก้ไขข้อมูลการแพ้ยาสำเร็จ') : this.saving.fail();
      }
      // Two names are the same drug when their keywords are equal, however they are spelled. The
      // customer's allergies are read just before storing, so one added since the dialog opened is
      // found as well.
      const keyword = kebabCase(name);
      const known = await this.customers.getDrugAllergies(this.customer()._id);
      if (known.some(allergy => allergy.keyword === keyword))
        return this.saving.refuse('drug_allergy.modal.toast.already_exists', { value: name });
      const isSaved = await this.customers.createDrugAllergy(this.customer(), { ...details, name, keyword });
      return isSaved ? this.finish('เพิ่มข้อมูลการแพ้ยาสำเร็จ') : this.saving.fail();
    });
  }

  protected delete(): Promise<void> {
    return this.saving.run('changeAllergies', async () => {
      const message = this.i18n.text('drug_allergy.modal.confirm.message');
      const submit = this.i18n.text('drug_allergy.modal.confirm.submit');
      // A finished dialog doesn't even ask. Declining leaves the entry and the dialog as they are.
      if (this.isDone || !(await this.alerts.ask({ message, submit, danger: true }))) return;
      if (!(await this.customers.deleteDrugAllergy(this.drugAllergy() ?? {}))) return this.saving.fail();
      this.finish(this.i18n.text('drug_allergy.modal.toast.cancelled_success'), { deleted: true });
    });
  }

  /**
   * The answer is empty except after a deletion, which passes `deleted`.
   */
  private finish(message: string, answer = {}): void {
    // The dialog takes a moment to close, in which a second Enter must not save again.
    this.isDone = true;
    this.close(answer);
    void this.toast.success(message);
  }
}
