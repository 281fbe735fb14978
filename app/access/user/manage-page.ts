import { Component, DestroyRef, type OnInit, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';
import { NavController, IonContent } from '@ionic/angular';
import { Actions, ofType } from '@ngrx/effects';
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { PictureCache } from '../../core/attachments';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { ContactServices, type NewStaffOrBranch } from '../../services/people';
import { ShopActions, type StaffOrBranch, requestFailed } from '../../store';
import { LockPass } from '../lock-pass';
import { MAIN_BRANCH } from '../profile/profiles';
import { ProfileFormComponent } from '../form/profile-form-component';
import { Loading } from '../../widgets/loading';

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
  imports: [IonContent, ProfileFormComponent, Loading],
})
export class ManagePage implements OnInit {
  readonly contact = signal<StaffOrBranch | undefined>(undefined);
  /** Which texts fit: those of a branch, of a staff member, or the plain ones. */
  readonly kind = computed(() => {
    const { _id, contactType } = this.contact() ?? {};
    if (contactType === 'branch' || _id === MAIN_BRANCH) return '_branch';
    return contactType === 'user' ? '_staff' : '';
  });

  private readonly contactId = String(inject(ActivatedRoute).snapshot.params['contactId']);
  private readonly router = inject(Router);
  private readonly navigation = inject(NavController);
  private readonly contacts = inject(ContactServices);
  private readonly store = inject(Store);
  private readonly actions = inject(Actions);
  private readonly pass = inject(LockPass);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly destroyed = inject(DestroyRef);

  async ngOnInit(): Promise<void> {
    this.actions
      .pipe(ofType(ShopActions.updatedUser), takeUntilDestroyed(this.destroyed))
      .subscribe(() => void this.finish());
    this.actions
      .pipe(ofType(requestFailed), takeUntilDestroyed(this.destroyed))
      .subscribe(({ request }) => request === ShopActions.updateUser.type && void this.sayUnknown());
    const contact = await firstValueFrom(this.contacts.getContact(this.contactId), { defaultValue: false as const });
    if (contact) return this.contact.set(contact as unknown as StaffOrBranch);
    Logger.warn('contact to manage not read');
    await this.sayUnknown();
    await this.back();
  }

  onProfileFormNext(record: NewStaffOrBranch): void {
    const avatar = typeof record.avatar === 'string' ? record.avatar : '';
    if (avatar.startsWith('data:image')) PictureCache.ContactAvatars[this.contactId] = avatar;
    else if (!avatar) PictureCache.ClearContactAvatar(this.contactId);
    this.store.dispatch(ShopActions.updateUser({ _id: this.contactId, user: record }));
  }

  /** This page has passed the lock; the way to the PIN goes on from here. */
  async onPin({ userId }: { userId: string }): Promise<void> {
    const target = this.router.createUrlTree(['/user/newpin', userId]);
    this.pass.issue(this.router.serializeUrl(target));
    await this.navigation.navigateRoot(target, { replaceUrl: true });
  }

  async back(): Promise<void> {
    await this.navigation.navigateRoot('/profile', { replaceUrl: true });
  }

  private async sayUnknown(): Promise<void> {
    await this.toast.danger(this.i18n.text('profile.invalid.unknown'));
  }

  private async finish(): Promise<void> {
    await this.back();
    await this.toast.success(this.i18n.text('profile.manage.successfully'));
  }
}
