/*
 * Leads from picking a staff member and a branch, by way of the PIN, to an outcome that is emitted
 * to the page, and also collects the data of new staff and branches. A state signal says which
 * step is shown. The lists come from the store and are requested once the shop is ready and again
 * after a successful creation. Each pick is mirrored into the store's temporary profile, from
 * which the constructor can take it up again; handOver clears that copy, whereas the request for a
 * new PIN leaves it in place.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  model,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { Store } from '@ngrx/store';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { ContactServices, type NewStaffOrBranch } from '../../services/people';
import {
  Requests,
  ShopActions,
  type StaffOrBranch,
  selectBranches,
  selectShopReady,
  selectTmpProfile,
  selectUsers,
} from '../../store';
import { SharedListModule } from '../../widgets/shared';
import { ProfileFormComponent } from '../form/profile-form-component';
import { PinComponent } from '../pin/pin-component';
import { hashPin } from '../pin/pin-hash';
import { ProfileTile } from './profile-tile';
import { MAX_BRANCHES, MAX_USERS, inDisplayOrder, isLeader } from './profiles';

export type ProfileChooserState = 'profile' | 'pin' | 'createPin' | 'addProfile' | 'addBranch';

/** What the chooser asks of its page; without a `submitType` the staff member signs in at the branch. */
export interface ProfileOutcome {
  submitType?: 'newpin' | 'manage' | 'addProfile' | 'addBranch';
  user?: StaffOrBranch;
  branch?: StaffOrBranch;
}

/** Who works here today, and at which branch. */
@Component({
  selector: 'sv-branch-component',
  imports: [SharedListModule, PinComponent, ProfileFormComponent, ProfileTile],
  templateUrl: './branch-component.html',
  styleUrl: './branch-component.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BranchComponent {
  /** A press on a tile then manages its staff member, or its branch. */
  readonly editable = model(false);
  readonly branchEditable = model(false);
  readonly onSubmit = output<ProfileOutcome>();

  private readonly store = inject(Store);
  private readonly requests = inject(Requests);
  private readonly auth = inject(AuthServices);
  private readonly contacts = inject(ContactServices);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly spinner = inject(SpinnerService);
  private readonly pinEntry = viewChild(PinComponent);
  private readonly storedUsers = this.store.selectSignal(selectUsers);
  private readonly storedBranches = this.store.selectSignal(selectBranches);
  /**
   * Stays at "loading" until both answers are in, which includes the time before the shop is
   * ready.
   */
  private readonly lists = signal<'loading' | 'read' | 'failed'>('loading');

  protected readonly state = signal<ProfileChooserState>('profile');
  protected readonly users = computed(() => inDisplayOrder(this.storedUsers()));
  protected readonly branches = computed(() => inDisplayOrder(this.storedBranches() ?? []));
  protected readonly isLoading = computed(() => this.lists() === 'loading');
  /** Never shown as an empty list: without an owner in it, anybody could make themselves one. */
  protected readonly hasFailed = computed(() => this.lists() === 'failed');
  protected readonly selectedUser = signal<StaffOrBranch | undefined>(undefined);
  protected readonly selectedBranch = signal<StaffOrBranch | undefined>(undefined);
  protected readonly shownBranch = computed(() => !!this.selectedUser());
  protected readonly createUserData = signal<Partial<NewStaffOrBranch>>({});
  protected readonly avatarURLs = signal({ ...PictureCache.ContactAvatars });
  protected readonly mayAddUser = computed(() => this.users().length < MAX_USERS);
  protected readonly mayAddBranch = computed(() => this.branches().length < MAX_BRANCHES);
  protected readonly mainBranch = MAIN_BRANCH;
  protected readonly isLeader = isLeader;

  constructor() {
    this.restorePick();
    const isShopReady = this.store.selectSignal(selectShopReady);
    // Readiness is the one signal this effect follows. Without untracked, signals read in the
    // synchronous part of reload would start it again as well.
    effect(() => isShopReady() && untracked(() => void this.reload()));
  }

  /**
   * Called without arguments it prepares { mainBranch: false, role: 'employee' }. Whatever was
   * typed for an earlier profile is dropped, because the whole object is replaced.
   */
  gotoAddUser(mainBranch?: boolean, role = 'employee'): void {
    this.createUserData.set({ mainBranch: mainBranch === true, role });
    this.state.set('addProfile');
  }

  gotoAddBranch(): void {
    this.state.set('addBranch');
  }

  protected async reload(): Promise<void> {
    this.lists.set('loading');
    const lists = await Promise.all([
      this.requests.ask(ShopActions.requestUsers(), ShopActions.requestedUsers),
      this.requests.ask(ShopActions.requestBranches(), ShopActions.requestedBranches),
    ]);
    // One failed answer is enough: with the staff read and the branches not, the state is
    // "failed".
    this.lists.set(lists.every(({ ok }) => ok) ? 'read' : 'failed');
    // The lists are marked first, so slow or missing pictures don't hold them back.
    await this.loadAvatars();
  }

  protected onClickUser(user: StaffOrBranch): void {
    if (this.branchEditable()) return;
    if (this.editable()) return this.handOver({ user, submitType: 'manage' });
    // A second press on the same tile takes the pick back. The ids are compared, not the objects,
    // so a record that was read anew still counts as the same one.
    const picked = this.selectedUser()?._id === user._id ? undefined : user;
    this.selectedUser.set(picked);
    // The branch belongs to the pick before, so a change of staff member means choosing the branch
    // again.
    this.selectedBranch.set(undefined);
    this.store.dispatch(ShopActions.setTmpUser({ user: picked ?? null }));
    if (picked && !this.branches().length) this.goOn();
  }

  protected onClickBranch(branch: StaffOrBranch): void {
    if (this.branchEditable()) return this.onSubmit.emit({ branch, submitType: 'manage' });
    // Works like the staff tiles: pressing the picked branch again releases it, and then nothing
    // goes on.
    const picked = this.selectedBranch()?._id === branch._id ? undefined : branch;
    this.selectedBranch.set(picked);
    this.store.dispatch(ShopActions.setTmpBranch({ branch: picked ?? null }));
    if (picked) this.goOn();
  }

  /**
   * Ignored while somebody is picked or branches are managed. An anonymous account is refused; if
   * the list has a leader, the page is asked with "addProfile"; if it has none, the form opens
   * right here for a leader of the main branch.
   */
  protected onClickAddUser(): void {
    if (this.selectedUser() || this.branchEditable()) return;
    if (this.auth.user?.isAnonymous) this.refuse('profile.branch_component.toast.new_staff');
    else if (this.users().some(isLeader)) this.handOver({ submitType: 'addProfile' });
    else this.gotoAddUser(true, 'leader');
  }

  protected onClickAddBranch(): void {
    if (this.auth.user?.isAnonymous) this.refuse('profile.branch_component.toast.new_branch');
    else this.handOver({ submitType: 'addBranch' });
  }

  protected toggleStaffMode(): void {
    if (this.auth.user?.isAnonymous) return this.refuse('profile.branch_component.toast.manage_branch');
    this.editable.update(isOn => !isOn);
    // A press on a tile means something else in each mode, so no pick is carried over, whichever
    // way the switch goes.
    this.unpick();
  }

  protected toggleBranchMode(): void {
    this.branchEditable.update(isOn => !isOn);
    this.selectedBranch.set(undefined);
  }

  protected onPinNext(): void {
    // The outcome has no submitType, which makes it a sign-in. The reset in handOver concerns the
    // store's copy; the two signals read here keep their values.
    this.handOver({ user: this.selectedUser(), branch: this.selectedBranch() });
  }

  protected onPinBack(): void {
    this.unpick();
    this.state.set('profile');
  }

  /**
   * Emits directly because handOver would reset the temporary profile, and restorePick needs that
   * copy when the chooser is created again.
   */
  protected onForgetPin(): void {
    this.onSubmit.emit({ user: this.selectedUser(), branch: this.selectedBranch(), submitType: 'newpin' });
  }

  protected onProfileNext(data: NewStaffOrBranch): void {
    // The typed data waits here while the PIN is chosen; onCreatePin joins the two.
    this.createUserData.set(data);
    this.state.set('createPin');
  }

  /** The form starts empty again, but for the same role. */
  protected onCreatePinBack(): void {
    // By now the signal also holds the typed name and picture; just these two values are carried
    // over.
    const { role, mainBranch } = this.createUserData();
    this.gotoAddUser(mainBranch, role);
  }

  protected async onCreatePin({ pin }: { pin: string }): Promise<void> {
    const { name = '', ...data } = this.createUserData();
    this.pinEntry()?.blur();
    // Shown before the hashing, which is slow by design; create shows the spinner again and hides
    // it at the end.
    this.spinner.show();
    await this.create(
      { ...data, name, pin: await hashPin(pin) },
      'user',
      'profile.branch_component.toast.successfully',
    );
  }

  protected async onBranchNext({ name, avatar }: NewStaffOrBranch): Promise<void> {
    // Passes on the name and picture alone, so nothing else in the form's data ends up in a
    // branch.
    await this.create({ name, avatar }, 'branch', 'profile.branch_component.toast.create_new_branch');
  }

  /** After a failure the form stays as it was typed. */
  private async create(newUser: NewStaffOrBranch, contactType: 'user' | 'branch', success: string): Promise<void> {
    this.spinner.show();
    const created = await this.requests.ask(ShopActions.createUser({ newUser, contactType }), ShopActions.createdUser);
    this.spinner.hide();
    if (!created.ok) return this.refuse('profile.branch_component.toast.unknown', created.code);
    this.state.set('profile');
    void this.toast.success(this.i18n.text(success));
    // The lists are read again so that the limits and the search for a leader take the new record
    // into account.
    await this.reload();
  }

  /** Both are picked, or there is no branch to pick: the PIN decides. */
  private goOn(): void {
    // A staff member without a PIN is not let in but sent to set one.
    if (this.selectedUser()?.pin) this.state.set('pin');
    else this.onForgetPin();
  }

  private handOver(outcome: ProfileOutcome): void {
    // Comes before the emit, which calls its listeners at once: they find the temporary profile
    // already reset.
    this.store.dispatch(ShopActions.resetTmpProfile());
    this.onSubmit.emit(outcome);
  }

  /** Goes on where the page for a new PIN left off. */
  private restorePick(): void {
    const { user, branch } = this.store.selectSignal(selectTmpProfile)();
    // Half a pick is neither taken up nor cleared: both ids must be there.
    if (!user?._id || !branch?._id) return;
    // Not while the page is being drawn.
    queueMicrotask(() => this.store.dispatch(ShopActions.resetTmpProfile()));
    // Without a PIN there is nothing to check, so the chooser starts at the tiles. The reset is
    // already queued and clears the store all the same.
    if (!user.pin) return;
    this.selectedUser.set(user);
    this.selectedBranch.set(branch);
    this.state.set('pin');
  }

  private async loadAvatars(): Promise<void> {
    try {
      await this.contacts.loadAvatars([...this.branches(), ...this.users()], undefined, false);
    } catch (error) {
      // Missing pictures are no reason to stop: whatever the cache holds is shown.
      Logger.warn('avatars not read', error);
    }
    // A fresh copy, because a signal compares objects by identity: setting the same cache object
    // again would notify nobody.
    this.avatarURLs.set({ ...PictureCache.ContactAvatars });
  }

  private unpick(): void {
    this.selectedUser.set(undefined);
    this.selectedBranch.set(undefined);
  }

  private refuse(key: string, code = ''): void {
    // Without a code the text would end in a blank, which trim removes.
    void this.toast.danger(`${this.i18n.text(key)} ${code}`.trim());
  }
}
