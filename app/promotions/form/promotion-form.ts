/*
 * Runs the page on which a promotion is created, edited or deleted, whatever its kind. A stored
 * record flows from the route through `fill` into the name, the days and the injected `Terms`;
 * `submit` checks these parts in turn, joins them and sends them through `create` or `update`.
 * Whether the route has an id decides between the two, and also where the branch name comes from
 * and whether the form must wait for a record. Requests run inside `saving.run`, and their outcome
 * ends in `succeed` or in `fail`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  untracked,
} from '@angular/core';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { addYears, endOfDay, startOfDay } from 'date-fns';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { readDate } from '../../core/utils';
import { AlertServices, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { focusFirst, whenShown } from '../../platform/keyboard';
import { I18nService } from '../../platform/texts';
import type { PromotionForm } from '../../services/promotions';
import { PromotionActions, Requests } from '../../store';
import { DaterangePickerInput, type Period } from '../../widgets/dates';
import { LoadState } from '../../widgets/load-state';
import { FormEnter, PageBar, Saving } from '../../widgets/page-parts';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { FormField, showsFaults, textControl } from '../../widgets/text-fields';
import { KIND_WORDS, type StoredPromotion } from '../promotion-kinds';
import { routedPromotion } from '../routed-promotion';
import { Terms } from './terms';

/** What the three forms have in common: name and days, saving and deleting. The kind brings its `Terms` and fields. */
@Component({
  selector: 'sv-promotion-form',
  imports: [SharedCommonModule, SharedFormsModule, DaterangePickerInput, FormEnter, FormField, LoadState, PageBar],
  templateUrl: './promotion-form.html',
  styleUrl: './promotion-form.css',
  host: { class: 'sv-page' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PromotionFormComponent {
  private readonly terms = inject(Terms);
  private readonly app = inject(AppServices);
  private readonly requests = inject(Requests);
  private readonly alerts = inject(AlertServices);
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  /**
   * Field initialisers run from top to bottom, so `terms` has to stand above this and the next
   * field. The kind `add-on` gives `promotion.add_on.form`.
   */
  protected readonly texts = `promotion.${KIND_WORDS[this.terms.kind]}.form`;
  protected readonly routed = routedPromotion(this.terms.kind);
  protected readonly saving = new Saving();
  /**
   * A new promotion has nothing to wait for; a stored one is ready once its record is there.
   */
  protected readonly isReady = computed(() => !this.routed.id || !!this.routed.record());
  protected readonly branchName = computed(() => (this.routed.id ? this.routed.record() : this.app)?.branch?.name);
  /**
   * The days of a discount can be chosen while it is new, but not once it is stored.
   */
  protected readonly hasFixedDays = !!this.routed.id && this.terms.kind === 'discount';
  /**
   * Both limits are taken once, when the page is made: from the start of today to the end of the
   * same day next year.
   */
  protected readonly minDate = startOfDay(new Date());
  protected readonly maxDate = endOfDay(addYears(new Date(), 1));
  protected readonly formGroup = new FormGroup({
    name: textControl({ required: true, min: 4, max: 32 }),
    date: new FormControl<Period | null>(null, Validators.required),
  });

  constructor() {
    // The record is read once, and is this page's own: nothing that the store is told later fills the form again.
    effect(() => {
      const promotion = this.routed.record();
      // `fill` hands over to the terms, which may read signals of their own. Were those tracked, a
      // later change to them would run this effect again and overwrite what was typed.
      if (promotion) untracked(() => this.fill(promotion));
    });
    if (!this.routed.id)
      whenShown(() => focusFirst(this.element.querySelector<HTMLElement>('[name=name]'), 'sv-promotion-form'));
  }

  protected submit(): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      // The terms are checked only once name and days are in order, so until then their fields are
      // not made to show faults. Either way the result is the last part of a message key.
      const fault = showsFaults(this.formGroup) ? 'invalid' : this.terms.check();
      if (fault) return this.refuse(fault);
      // Unlike `value`, the raw value includes disabled controls, so the fixed days of a stored
      // discount are sent along.
      const { name, date } = this.formGroup.getRawValue();
      const promotion = { name: name.trim(), date: date ?? undefined, ...this.terms.stored() };
      await (this.routed.id ? this.update({ ...promotion, _id: this.routed.id }) : this.create(promotion));
    });
  }

  protected delete(): Promise<void> {
    return this.saving.run('ownerTasks', async () => {
      const [message, submit] = ['message', 'submit'].map(key => this.i18n.text(`${this.texts}.confirm.${key}`));
      const _id = this.routed.id;
      if (!_id || !(await this.alerts.ask({ message, submit, danger: true }))) return;
      const request = PromotionActions.deletePromotion({ promotion: { _id } });
      const deleted = await this.requests.ask(request, PromotionActions.deletedPromotion);
      // An answer without a promotion counts as a failure as well, though there is no code to show
      // for it.
      if (!deleted.ok || !deleted.answer.promotion) return this.fail(deleted.ok ? '' : deleted.code);
      await this.saving.succeed('promotion.page.toast.cancelled_success', '/promotion');
    });
  }

  private fill(promotion: StoredPromotion): void {
    // The period needs both ends: if either day cannot be read, it stays null as a whole.
    const [startDate, endDate] = [readDate(promotion.startDate), readDate(promotion.endDate)];
    this.formGroup.setValue({ name: promotion.name ?? '', date: startDate && endDate ? { startDate, endDate } : null });
    // Disabling also takes the control out of validation, so the days of a stored discount cannot
    // make the form invalid.
    if (this.hasFixedDays) this.formGroup.controls.date.disable();
    this.terms.fill(promotion);
  }

  private async create(fields: PromotionForm): Promise<void> {
    const { user, branch } = this.app;
    // Without a branch, or with an empty branch id, the promotion is filed under `MAIN_BRANCH`.
    const request = PromotionActions.createPromotion({
      promotion: { ...fields, branchId: branch?._id || MAIN_BRANCH, promotionType: this.terms.kind },
      user: { _id: user?._id, name: user?.name },
      branch: { _id: branch?._id, name: branch?.name },
    });
    const saved = await this.requests.ask(request, PromotionActions.createdPromotion);
    if (!saved.ok) return this.fail(saved.code);
    await this.saving.succeed('promotion.page.toast.created_success', `/promotion/view/${saved.answer.promotion._id}`);
  }

  private async update(promotion: PromotionForm): Promise<void> {
    const request = PromotionActions.updatePromotion({ promotion });
    const saved = await this.requests.ask(request, PromotionActions.updatedPromotion);
    if (!saved.ok || !saved.answer.promotion) return this.fail(saved.ok ? '' : saved.code);
    await this.saving.succeed('promotion.page.toast.updated_success', `/promotion/view/${promotion._id}`);
  }

  /** Among hundreds of lines the faulty one may be far out of sight. */
  private refuse(fault: string): void {
    // The fault `no_items` of a discount becomes `promotion.discount.form.toast.no_items`.
    this.saving.refuse(`${this.texts}.toast.${fault}`);
    const show = () => {
      // The first match in page order wins, be it a form control or a field marked by
      // `aria-invalid`. Asking for `formcontrolname` passes over the form element, which Angular
      // marks `ng-invalid` too.
      const field = this.element.querySelector<HTMLElement>('[formcontrolname].ng-invalid, [aria-invalid=true]');
      // Focusing would scroll by itself, often just to the edge; the next line brings the field to
      // the middle instead.
      field?.focus({ preventScroll: true });
      field?.scrollIntoView({ block: 'center' });
    };
    // The marks that `show` looks for are drawn only with the next render, after the check has
    // made the faults visible.
    afterNextRender(show, { injector: this.injector });
  }

  private fail(code: string): void {
    // Trimming removes the space that an empty code would leave at the end.
    void this.toast.danger(`${this.i18n.text('promotion.page.toast.unknown')} ${code}`.trim());
  }
}
