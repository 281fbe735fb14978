import { DestroyRef, Directive, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Actions } from '@ngrx/effects';
import { Store, type Action } from '@ngrx/store';
import { filter, take } from 'rxjs';
import type { IdentifyingField } from '../../../contracts/rules';
import { ToastService, type ShownToast } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import type { Duplicate } from '../../services/people';
import { requestFailed } from '../../store';
import { Saving } from '../../widgets/page-parts';
import { PartyAvatars } from '../../widgets/party-parts';
import { routedPerson, type PartyKind, type RoutedPerson } from '../party-kinds';
import { recordedBy } from './party-rules';

type Entry = Record<IdentifyingField | 'branchName' | 'avatar', string>;

/** A change of a record. Without `avatar` the stored picture stays. */
export type Change<Values> = Omit<Values, 'avatar'> & { avatar?: string };

/** Adding and changing a customer or contact. The form holds the person of the address, and is saved under that id. */
@Directive({ host: { class: 'sv-page' } })
export abstract class PartyEditor<Values extends Entry> {
  protected readonly routed: RoutedPerson;
  protected readonly texts: string;
  protected readonly back: string;
  protected readonly saving = new Saving();
  protected readonly app = inject(AppServices);
  protected readonly store = inject(Store);
  protected readonly toast = inject(ToastService);
  protected isChange = false;

  private readonly actions = inject(Actions);
  private readonly avatars = inject(PartyAvatars);
  private readonly page = inject(DestroyRef);
  private complaint: Promise<ShownToast | undefined> | undefined;

  // eslint-disable-next-line @angular-eslint/prefer-inject -- each page hands over its own kind
  protected constructor(protected readonly kind: PartyKind) {
    this.routed = routedPerson(kind);
    this.texts = `database.${kind.name}.${this.routed.id ? 'edit' : 'create'}`;
    this.back = this.routed.id ? `${kind.address}/view/${this.routed.id}` : kind.address;
    this.page.onDestroy(() => this.withdrawComplaint());
  }

  canDeactivate(): boolean {
    return !this.isChange;
  }

  /** Nothing when the form is not valid. */
  protected abstract entered(): Values | undefined;
  protected abstract findDuplicate(exceptId?: string): Promise<Duplicate | false>;
  protected abstract invalidText(): string;
  protected abstract duplicateText(field: IdentifyingField, values: Values): string;
  /** Both give the record's id once it is stored. */
  protected abstract create(values: Values & ReturnType<typeof recordedBy>): Promise<string | undefined>;
  protected abstract update(id: string, change: Change<Values>): Promise<string | undefined>;

  protected submit(): Promise<void> {
    return this.saving.run('recordPeople', async () => {
      const { id } = this.routed;
      const values = this.entered();
      if (!values) return this.complain(this.invalidText());
      const duplicate = await this.findDuplicate(id);
      if (duplicate) return this.complain(this.duplicateText(duplicate.field, values));

      const { avatar, ...fields } = values;
      const isNewPicture = avatar !== (this.routed.record()?.avatar ?? '');
      const savedId = id
        ? await this.update(id, isNewPicture ? values : fields)
        : await this.create({ ...values, ...recordedBy(this.app) });
      if (!savedId) return this.saving.fail();
      if (isNewPicture) this.avatars.put(savedId, avatar);
      await this.finish(id ? 'updated' : 'created', `${this.kind.address}/view/${savedId}`);
    });
  }

  /** The form has asked the store to delete; what was typed stays guarded until that is done. */
  protected onFormDelete(): void {
    const { request, answer } = this.kind.deletion;
    const isOutcome = (action: Action & { request?: string }) =>
      action.type === answer || (action.type === requestFailed.type && action.request === request);
    this.actions
      .pipe(filter(isOutcome), take(1), takeUntilDestroyed(this.page))
      .subscribe(({ type }) => (type === answer ? this.finish('cancelled', this.kind.address) : this.saving.fail()));
  }

  private finish(deed: 'created' | 'updated' | 'cancelled', address: string): Promise<void> {
    this.isChange = false;
    return this.saving.succeed(`${this.kind.name}.toast.${deed}_success`, address);
  }

  private complain(message: string): void {
    this.withdrawComplaint();
    this.complaint = this.toast.danger(message);
  }

  /** "Already exists" must not stand over a record that has been stored since. */
  private withdrawComplaint(): void {
    void this.complaint?.then(shown => shown && this.toast.dismiss(shown.toastId));
  }
}
