/*
 * Loads the contact named in the route, shows it in the profile form and writes the changed record
 * back. The contact signal drives the page: until it is set the loading sign stands in for the
 * form, and the texts and icon follow from the kind computed from it. Saving goes through a store
 * request and waits for its answer, then brings the picture cache into line before returning to
 * the profiles. A contact that cannot be read sends the user back there as well.
 */
import { ChangeDetectionStrategy, Component, type OnInit, computed, inject, signal } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { NavController } from '@ionic/angular';
import { firstValueFrom } from 'rxjs';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { ContactServices, type NewStaffOrBranch } from '../../services/people';
import { Requests, ShopActions, type StaffOrBranch } from '../../store';
import { SharedListModule } from '../../widgets/shared';
import { LockPass } from '../lock-pass';
import { ProfileFormComponent } from '../form/profile-form-component';

/** Changes the name and the picture of a staff member or a branch. */
@Component({
  selector: 'sv-manage-component',
  template: `
    <ion-content>
      @if (contact(); as contact) {
        @let texts = 'profile.manage.';
        <sv-profile-form-component
          [type]="contact.contactType"
          [existData]="contact"
          [icon]="kind() === '_branch' ? 'storefront-outline' : 'person-outline'"
          [title]="texts + 'title' + kind()"
          [subtitle]="texts + 'subtitle' + kind()"
          [label]="texts + 'label' + kind()"
          [submitText]="texts + 'submit' + kind()"
          (onNext)="onProfileFormNext($event)"
          (onPin)="onPin($event)"
          (onBack)="back()"
        />
      } @else {
        <sv-loading />
      }
    </ion-content>
  `,
  imports: [SharedListModule, ProfileFormComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ManagePage implements OnInit {
  readonly contact = signal<StaffOrBranch | undefined>(undefined);
  /** Which texts fit: those of a branch, of a staff member, or the plain ones. */
  readonly kind = computed(() => {
    // The empty object stands in while no contact is loaded, which gives the plain texts with no
    // suffix.
    const { _id, contactType } = this.contact() ?? {};
    // The main branch is recognised by its id too, so it gets the branch texts even without a
    // contactType. The suffix completes a key: 'title' becomes 'profile.manage.title_branch'.
    if (contactType === 'branch' || _id === MAIN_BRANCH) return '_branch';
    return contactType === 'user' ? '_staff' : '';
  });

  /**
   * Read once from the snapshot when the page is created; a later change of the parameter on the
   * same instance would not be noticed.
   */
  private readonly contactId = String(inject(ActivatedRoute).snapshot.params['contactId']);
  private readonly router = inject(Router);
  private readonly navigation = inject(NavController);
  private readonly contacts = inject(ContactServices);
  private readonly requests = inject(Requests);
  private readonly pass = inject(LockPass);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private isSaving = false;

  async ngOnInit(): Promise<void> {
    // The default covers a stream that completes without a value, where firstValueFrom would
    // otherwise reject. Both that case and an empty answer end in the toast and the way back.
    const contact = await firstValueFrom(this.contacts.getContact(this.contactId), { defaultValue: false as const });
    if (contact) return this.contact.set(contact as unknown as StaffOrBranch);
    Logger.warn('contact to manage not read');
    await this.sayUnknown();
    await this.back();
  }

  async onProfileFormNext(record: NewStaffOrBranch): Promise<void> {
    // Keeps a second submit from sending the same update again while the first is unanswered.
    if (this.isSaving) return;
    this.isSaving = true;
    const update = ShopActions.updateUser({ _id: this.contactId, user: record });
    const saved = await this.requests.ask(update, ShopActions.updatedUser);
    this.isSaving = false;
    // A refused update keeps the page and its form open, so the entry can be sent again; the flag
    // has been released by then.
    if (!saved.ok) return this.sayUnknown(saved.code);
    const avatar = typeof record.avatar === 'string' ? record.avatar : '';
    // A new picture arrives as a data URL and replaces the cached one, an empty avatar clears the
    // cache, and any other string leaves the cache untouched.
    if (avatar.startsWith('data:image')) PictureCache.ContactAvatars[this.contactId] = avatar;
    else if (!avatar) PictureCache.ClearContactAvatar(this.contactId);
    await this.back();
    await this.toast.success(this.i18n.text('profile.manage.successfully'));
  }

  /** This page has passed the lock; the way to the PIN goes on from here. */
  async onPin({ userId }: { userId: string }): Promise<void> {
    const target = this.router.createUrlTree(['/user/newpin', userId]);
    // The pass must be issued for this very address before navigating, since the PIN route has a
    // guard of its own.
    this.pass.issue(this.router.serializeUrl(target));
    await this.navigation.navigateRoot(target, { replaceUrl: true });
  }

  async back(): Promise<void> {
    await this.navigation.navigateRoot('/profile', { replaceUrl: true });
  }

  /**
   * The trim removes the trailing space when there is no code; with code 'x1' the toast ends in '
   * x1'.
   */
  private async sayUnknown(code = ''): Promise<void> {
    await this.toast.danger(`${this.i18n.text('profile.invalid.unknown')} ${code}`.trim());
  }
}
