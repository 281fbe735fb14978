import {
  type AfterViewInit,
  Component,
  DestroyRef,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { addIcons } from 'ionicons';
import { addOutline, pencil, personCircle, storefrontOutline } from 'ionicons/icons';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { Subject, debounceTime, filter, firstValueFrom } from 'rxjs';
import { PictureCache } from '../../core/attachments';
import { CacheStore, LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { AuthServices } from '../../platform/auth';
import { SpinnerService } from '../../platform/spinner';
import { I18nService, type TextGroup, textOf } from '../../platform/texts';
import { ContactServices, type NewStaffOrBranch } from '../../services/people';
import {
  ShopActions,
  type StaffOrBranch,
  requestFailed,
  selectBranches,
  selectShopReady,
  selectTmpProfile,
  selectUsers,
} from '../../store';
import { PinComponent } from '../pin/pin-component';
import { hashPin } from '../pin/pin-hash';
import { MAIN_BRANCH, MAX_BRANCHES, MAX_USERS, inDisplayOrder, isLeader } from './profiles';
import { Loading } from '../../widgets/loading';
import { NgTemplateOutlet } from '@angular/common';
import { IonIcon, IonButton } from '@ionic/angular';
import { ProfileFormComponent } from '../form/profile-form-component';
import { TranslatePipe } from '@ngx-translate/core';

const crown =
  "data:image/svg+xml;utf8,<svg xmlns='http://www.w3.org/2000/svg' class='ionicon' viewBox='0 0 512 512'><path d='M64 144l96 96 96-144 96 144 96-96-40 240H104zM104 408h304v40H104z'/></svg>";
addIcons({ addOutline, crown, pencil, personCircle, storefrontOutline });

export type ProfileChooserState = 'profile' | 'pin' | 'createPin' | 'addProfile' | 'addBranch';

/** What the chooser asks of its page; without a `submitType` the staff member signs in at the branch. */
export interface ProfileOutcome {
  submitType?: 'newpin' | 'manage' | 'addProfile' | 'addBranch';
  user?: StaffOrBranch;
  branch?: StaffOrBranch;
}

const STORE_PAUSE = 1500;
const SPINNER_PAUSE = 500;

/** Who works here today, and at which branch. */
@Component({
  selector: 'sv-branch-component',
  templateUrl: './branch-component.html',
  styleUrl: './branch-component.css',
  imports: [Loading, NgTemplateOutlet, IonIcon, IonButton, PinComponent, ProfileFormComponent, TranslatePipe],
})
export class BranchComponent implements AfterViewInit {
  private static texts: TextGroup | undefined;

  readonly editable = input(false);
  readonly branchEditable = input(false);
  readonly onSubmit = output<ProfileOutcome>();

  readonly state = signal<ProfileChooserState>('profile');
  readonly users = signal<StaffOrBranch[]>([]);
  readonly branches = signal<StaffOrBranch[]>([]);
  readonly selectedUser = signal<StaffOrBranch | undefined>(undefined);
  readonly selectedBranch = signal<StaffOrBranch | undefined>(undefined);
  readonly shownBranch = signal(false);
  readonly isLoading = signal(false);
  readonly createUserData = signal<Partial<NewStaffOrBranch>>({});
  readonly createBranchData = signal<Partial<NewStaffOrBranch>>({});
  readonly avatarURLs = signal<Record<string, string>>({});
  readonly createPinTitle = signal('');
  readonly managesStaff = computed(() => this.editable() !== this.staffToggled());
  readonly managesBranches = computed(() => this.branchEditable() !== this.branchToggled());
  readonly mayAddUser = computed(() => this.users().length < MAX_USERS);
  readonly mayAddBranch = computed(() => this.branches().length < MAX_BRANCHES);
  readonly mainBranch = MAIN_BRANCH;
  readonly isLeader = isLeader;
  // For the tiles, which one template draws for staff and branches.
  readonly onUser = (user: StaffOrBranch) => this.onClickUser(user);
  readonly onBranch = (branch: StaffOrBranch) => this.onClickBranch(branch);
  previousState: ProfileChooserState | undefined;

  private readonly staffToggled = signal(false);
  private readonly branchToggled = signal(false);
  private readonly store = inject(Store);
  private readonly actions = inject(Actions);
  private readonly db = inject(LocalDatabase);
  private readonly auth = inject(AuthServices);
  private readonly contacts = inject(ContactServices);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly spinner = inject(SpinnerService);
  private readonly destroyed = inject(DestroyRef);
  private readonly pinEntry = viewChild(PinComponent);
  private readonly avatarsWanted = new Subject<void>();

  ngAfterViewInit(): void {
    void this.restorePick();
    const ready = this.store.select(selectShopReady).pipe(filter(isReady => isReady));
    ready.pipe(takeUntilDestroyed(this.destroyed)).subscribe(() => this.reload());
    this.actions
      .pipe(ofType(ShopActions.createdUser, ShopActions.updatedUser), takeUntilDestroyed(this.destroyed))
      .subscribe(() => {
        this.reload();
        void this.say('success', this.createBranchData().name ? 'create_new_branch' : 'successfully');
        this.createBranchData.set({});
      });
    this.actions
      .pipe(ofType(requestFailed), takeUntilDestroyed(this.destroyed))
      .subscribe(({ request }) => this.onRequestFailed(request));
    this.store
      .select(selectBranches)
      .pipe(takeUntilDestroyed(this.destroyed))
      .subscribe(branches => this.replace(this.branches, branches ?? []));
    this.store
      .select(selectUsers)
      .pipe(takeUntilDestroyed(this.destroyed))
      .subscribe(users => this.replace(this.users, users));
    this.avatarsWanted
      .pipe(debounceTime(300), takeUntilDestroyed(this.destroyed))
      .subscribe(() => void this.loadAvatars());
  }

  setState(state: ProfileChooserState): void {
    this.previousState = this.state();
    this.state.set(state);
  }

  onClickUser(user: StaffOrBranch): void {
    if (this.isLoading() || this.managesBranches()) return;
    if (this.managesStaff()) {
      this.onSubmit.emit({ user, submitType: 'manage' });
      return this.store.dispatch(ShopActions.resetTmpProfile());
    }
    const picked = this.selectedUser()?._id === user._id ? undefined : user;
    this.selectedUser.set(picked);
    this.selectedBranch.set(undefined);
    this.shownBranch.set(!!picked);
    this.store.dispatch(ShopActions.setTmpUser({ user: picked ?? null }));
    if (picked && !this.branches().length) this.goOn();
  }

  onClickBranch(branch: StaffOrBranch): void {
    if (this.isLoading()) return;
    if (this.managesBranches()) return this.onSubmit.emit({ branch, submitType: 'manage' });
    const picked = this.selectedBranch()?._id === branch._id ? undefined : branch;
    this.selectedBranch.set(picked);
    this.store.dispatch(ShopActions.setTmpBranch({ branch: picked ?? null }));
    if (picked) this.goOn();
  }

  async onClickAddUser(): Promise<void> {
    if (this.selectedUser() || this.isLoading() || this.managesBranches()) return;
    if (this.auth.user?.isAnonymous) return this.say('danger', 'new_staff');
    if (!this.mayAddUser()) return this.say('danger', 'max_user', { max: MAX_USERS });
    // An empty list may only mean that it could not be read: the way to an owner's profile without a password opens
    // when the records themselves say that there is no owner.
    if (!this.users().some(isLeader)) {
      try {
        if (!(await this.hasLeader())) return this.gotoAddUser(true, 'leader');
      } catch (error) {
        Logger.error('staff not read', error);
        return this.say('danger', 'unknown');
      }
    }
    this.onSubmit.emit({ submitType: 'addProfile' });
    this.store.dispatch(ShopActions.resetTmpProfile());
  }

  async onClickAddBranch(): Promise<void> {
    if (this.auth.user?.isAnonymous) return this.say('danger', 'new_branch');
    if (!this.mayAddBranch()) return this.say('danger', 'max_branch', { max: MAX_BRANCHES });
    this.onSubmit.emit({ submitType: 'addBranch' });
    this.store.dispatch(ShopActions.resetTmpProfile());
  }

  async toggleStaffMode(): Promise<void> {
    if (this.auth.user?.isAnonymous) return this.say('danger', 'manage_branch');
    this.staffToggled.update(toggled => !toggled);
    this.unpick();
  }

  toggleBranchMode(): void {
    this.branchToggled.update(toggled => !toggled);
    this.selectedBranch.set(undefined);
  }

  gotoAddUser(mainBranch?: boolean, role = 'employee'): void {
    this.createUserData.set({ mainBranch: mainBranch === true, role });
    this.setState('addProfile');
  }

  gotoAddBranch(): void {
    this.createBranchData.set({});
    this.setState('addBranch');
  }

  onPinNext(): void {
    const [user, branch] = [this.selectedUser(), this.selectedBranch()];
    this.store.dispatch(ShopActions.resetTmpProfile());
    this.onSubmit.emit({ user, branch });
  }

  onPinBack(): void {
    this.unpick();
    this.isLoading.set(false);
    this.setState('profile');
  }

  onForgetPin(): void {
    this.onSubmit.emit({ user: this.selectedUser(), branch: this.selectedBranch(), submitType: 'newpin' });
  }

  async onProfileNext(data: NewStaffOrBranch): Promise<void> {
    this.createUserData.set({ ...data });
    this.createPinTitle.set(this.i18n.text('profile.create_pin.title') + data.name);
    this.setState('createPin');
  }

  onProfileBack(): void {
    this.createUserData.set({});
    this.setState('profile');
  }

  /** The form starts empty again, but for the same role. */
  onCreatePinBack(): void {
    const { role, mainBranch } = this.createUserData();
    this.gotoAddUser(mainBranch, role);
  }

  async onCreatePin({ pin }: { pin: string }): Promise<void> {
    const data = this.createUserData();
    if (!data.name || !/^\d{4}$/.test(pin)) {
      Logger.warn('staff profile without a name or a whole PIN');
      return this.say('danger', 'unknown');
    }
    this.pinEntry()?.blur();
    const newUser = { ...data, name: data.name };
    await this.create(async () => ({ ...newUser, pin: await hashPin(pin) }), 'user');
  }

  async onBranchNext({ name, avatar }: NewStaffOrBranch): Promise<void> {
    if (!name) return Logger.warn('branch without a name');
    this.createBranchData.set({ name, avatar });
    await this.create(() => Promise.resolve({ name, avatar }), 'branch');
  }

  onBranchBack(): void {
    this.createBranchData.set({});
    this.setState('profile');
  }

  private async create(build: () => Promise<NewStaffOrBranch>, contactType: 'user' | 'branch'): Promise<void> {
    this.spinner.show();
    try {
      const record = await build();
      await new Promise(done => setTimeout(done, STORE_PAUSE));
      this.setState(contactType === 'user' && this.selectedUser() && this.selectedBranch() ? 'pin' : 'profile');
      await CacheStore.clearCacheDataByStartkey('contact_name_index');
      await CacheStore.clearCacheDataByStartkey('find_contacts');
      // What comes of it is told by the answer, after the record has been written.
      this.store.dispatch(ShopActions.createUser({ newUser: record, contactType }));
      await new Promise(done => setTimeout(done, SPINNER_PAUSE));
    } finally {
      this.spinner.hide();
    }
  }

  /** Both are picked, or there is no branch to pick: the PIN decides. */
  private goOn(): void {
    const [user, branch] = [this.selectedUser(), this.selectedBranch()];
    if (user?.pin) this.setState('pin');
    else this.onSubmit.emit({ user, branch, submitType: 'newpin' });
  }

  /** Goes on where the page for a new PIN left off. */
  private async restorePick(): Promise<void> {
    const { user, branch } = await firstValueFrom(this.store.select(selectTmpProfile));
    if (!user?._id || !branch?._id) return;
    this.store.dispatch(ShopActions.resetTmpProfile());
    if (!user.pin) return;
    this.selectedUser.set(user);
    this.selectedBranch.set(branch);
    this.setState('pin');
  }

  private async hasLeader(): Promise<boolean> {
    if (!this.db.instance) throw new Error('No account is open.');
    const range = { startkey: 'contacts:', endkey: 'contacts:\uffff', include_docs: true };
    const { rows } = await this.db.instance.allDocs<StaffOrBranch>(range);
    return rows.some(({ doc }) => doc?.contactType === 'user' && isLeader(doc));
  }

  private onRequestFailed(request: string): void {
    const { createUser, requestBranches, requestUsers } = ShopActions;
    if (![createUser.type, requestBranches.type, requestUsers.type].some(type => type === request)) return;
    this.isLoading.set(false);
    void this.say('danger', 'unknown');
  }

  private reload(): void {
    this.isLoading.set(true);
    this.store.dispatch(ShopActions.requestUsers());
    this.store.dispatch(ShopActions.requestBranches());
  }

  private replace(list: typeof this.users, records: readonly StaffOrBranch[]): void {
    list.set(inDisplayOrder(records));
    this.isLoading.set(false);
    this.avatarsWanted.next();
  }

  private async loadAvatars(): Promise<void> {
    try {
      await this.contacts.loadAvatars([...this.branches(), ...this.users()], undefined, false);
    } catch (error) {
      Logger.warn('avatars not read', error);
    }
    this.avatarURLs.set({ ...PictureCache.ContactAvatars });
  }

  private unpick(): void {
    this.selectedUser.set(undefined);
    this.selectedBranch.set(undefined);
    this.shownBranch.set(false);
  }

  private async say(kind: 'success' | 'danger', key: string, values?: Record<string, unknown>): Promise<void> {
    BranchComponent.texts ??= await this.i18n.getGroup('profile.branch_component.toast');
    await this.toast[kind](textOf(BranchComponent.texts, key, values));
  }
}
