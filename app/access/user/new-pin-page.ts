/*
 * Lets a four-digit PIN be set for the staff member named in the route. The record is loaded first
 * and fills the title and the avatar; the PIN entry then emits the digits, which are hashed,
 * stored through the shop services and copied into the store's temporary user. Only after the
 * write has been confirmed does the page return to the profiles. Failures along the way show one
 * general toast and leave the page open.
 */
import { ChangeDetectionStrategy, Component, type OnInit, inject, signal, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { NavController } from '@ionic/angular';
import { Store } from '@ngrx/store';
import { firstValueFrom } from 'rxjs';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { SpinnerService } from '../../platform/spinner';
import { I18nService } from '../../platform/texts';
import { ContactServices, ShopServices } from '../../services/people';
import { ShopActions, type StaffOrBranch } from '../../store';
import { SharedCommonModule } from '../../widgets/shared';
import { PinComponent } from '../pin/pin-component';
import { hashPin } from '../pin/pin-hash';

/** Gives one staff member a new PIN. */
@Component({
  selector: 'sv-new-pin',
  template: `
    <ion-content>
      <sv-pin-component
        mode="set"
        [showPin]="true"
        [title]="'profile.pin.reset_staff_pin' | translate: { value: user()?.name ?? '' }"
        [user]="user()"
        [avatarURLs]="avatarURLs()"
        (onNext)="onCreatePinNext($event)"
        (onBack)="back()"
      />
    </ion-content>
  `,
  imports: [SharedCommonModule, PinComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NewPinPage implements OnInit {
  readonly user = signal<StaffOrBranch | undefined>(undefined);
  /**
   * Keyed by user id, the form in which the PIN entry takes its pictures.
   */
  readonly avatarURLs = signal<Record<string, string>>({});

  private readonly userId = String(inject(ActivatedRoute).snapshot.params['userId']);
  private readonly navigation = inject(NavController);
  private readonly contacts = inject(ContactServices);
  private readonly shopServices = inject(ShopServices);
  private readonly store = inject(Store);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly spinner = inject(SpinnerService);
  private readonly entry = viewChild(PinComponent);

  async ngOnInit(): Promise<void> {
    // Without a default, a stream that ends empty would reject; here it counts as no contact.
    const contact = await firstValueFrom(this.contacts.getContact(this.userId), { defaultValue: false as const });
    if (!contact) return this.sayUnknown();
    const user = contact as unknown as StaffOrBranch;
    // Set before the avatar is awaited, so the name and the entry need not wait for the picture.
    this.user.set(user);
    const avatar = await this.shopServices.loadAvatarURL(user);
    if (typeof avatar === 'string' && avatar) this.avatarURLs.set({ [this.userId]: avatar });
  }

  async onCreatePinNext({ pin }: { pin: string }): Promise<void> {
    const user = this.user();
    // The user check covers a PIN entered before the record has loaded. The pattern wants exactly
    // four digits: '0042' passes as a string, '123' and '12a4' do not.
    if (!user || !/^\d{4}$/.test(pin)) {
      Logger.warn('no staff member, or no whole PIN');
      return this.sayUnknown();
    }
    this.spinner.show();
    // Takes the focus from the entry while the PIN is being stored; the optional call allows for a
    // view that is not there.
    this.entry()?.blur();
    try {
      // From here on only the hashed form is used, both for the write and for the store.
      const stored = await hashPin(pin);
      // Whoever believes in a PIN that was not stored stands before a locked profile tomorrow.
      if (!(await firstValueFrom(this.shopServices.updatePin(this.userId, stored), { defaultValue: false })))
        return await this.sayUnknown();
      // Dispatched after the confirmed write, so the temporary user never carries a PIN that was
      // not stored. The spread makes a new object and leaves the loaded record unchanged.
      this.store.dispatch(ShopActions.setTmpUser({ user: { ...user, pin: stored } }));
      await this.back();
    } catch (error) {
      Logger.error('PIN not stored', (error as Error).name);
      await this.sayUnknown();
    } finally {
      // Runs on the early return as well, so the spinner goes away whether the write succeeded,
      // was refused or threw.
      this.spinner.hide();
    }
  }

  async back(): Promise<void> {
    await this.navigation.navigateRoot('/profile', { replaceUrl: true });
  }

  private async sayUnknown(): Promise<void> {
    await this.toast.danger(this.i18n.text('profile.invalid.unknown'));
  }
}
