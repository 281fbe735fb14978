import {
  type AfterViewInit,
  Component,
  type ElementRef,
  type OnInit,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { FormBuilder, Validators, FormsModule, ReactiveFormsModule } from '@angular/forms';
import { addIcons } from 'ionicons';
import { personOutline, storefrontOutline } from 'ionicons/icons';
import { LocalDatabase } from '../../core/database';
import { Logger } from '../../core/logger';
import { hasSpecialCharacter } from '../../core/utils';
import { focusFirst } from '../../platform/keyboard';
import { ToastService } from '../../platform/alerts';
import { I18nService, type TextGroup, textOf } from '../../platform/texts';
import { AvatarUploader } from '../../widgets/avatar-uploader';
import type { NewStaffOrBranch } from '../../services/people';
import type { StaffOrBranch } from '../../store';
import { IonIcon, IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

addIcons({ personOutline, storefrontOutline });

const SETTLE = 300;
const PAUSE = 500;
/** Names of shops have blanks and parentheses; everything else of this kind has no place in one. */
const FORBIDDEN = '!@#$%^&*_+-=[]{};\':|,.<>/?~\\"`';

/** A record being edited, or the first values of a new one; the picture as an address. */
export type ProfileData = Partial<StaffOrBranch> & { avatar?: unknown };

/** Names a staff member or a branch and gives it a picture; what becomes of that is its host's matter. */
@Component({
  selector: 'sv-profile-form-component',
  templateUrl: './profile-form-component.html',
  styleUrl: './profile-form-component.css',
  host: { class: 'sv-arrive' },
  imports: [FormsModule, ReactiveFormsModule, IonIcon, AvatarUploader, IonButton, TranslatePipe],
})
export class ProfileFormComponent implements OnInit, AfterViewInit {
  private static TranslateMessages: TextGroup | undefined;

  /** "user" for a staff member, anything else for a branch. */
  readonly type = input<string>();
  /** The record being edited, or the first values of a new one. */
  readonly existData = input<ProfileData>();
  readonly title = input('profile.profile_form.title');
  readonly subtitle = input('profile.profile_form.subtitle');
  readonly label = input('profile.profile_form.name');
  readonly icon = input('person-outline');
  readonly submitText = input('profile.profile_form.button.submit');

  readonly onNext = output<NewStaffOrBranch>();
  readonly onBack = output<true>();
  readonly onPin = output<{ userId: string }>();

  readonly isLoading = signal(false);
  readonly form = inject(FormBuilder).nonNullable.group({
    name: ['', [Validators.required, Validators.minLength(4), Validators.maxLength(60)]],
    mainBranch: [true],
    avatar: [''],
  });

  private readonly db = inject(LocalDatabase);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly nameField = viewChild.required<ElementRef<HTMLInputElement>>('nameField');
  private readonly uploader = viewChild.required(AvatarUploader);

  async ngOnInit(): Promise<void> {
    const { avatar, mainBranch, name } = this.existData() ?? {};
    this.form.setValue({
      avatar: typeof avatar === 'string' ? avatar : '',
      mainBranch: mainBranch === true,
      name: name?.trim() ?? '',
    });
    ProfileFormComponent.TranslateMessages ??= await this.i18n.getGroup('profile.profile_form.toast');
  }

  ngAfterViewInit(): void {
    setTimeout(() => focusFirst(this.nameField().nativeElement, 'sv-profile-form-component'), SETTLE);
  }

  changeAvatar(): void {
    this.uploader().onClickOpenCameraMethod();
  }

  async onSubmit(): Promise<void> {
    this.toast.dismiss();
    const { name } = this.form.controls;
    if (this.form.invalid || !name.value.trim()) {
      this.form.markAllAsTouched();
      this.form.markAllAsDirty();
      return this.refuse('something_wrong');
    }
    if (hasSpecialCharacter(name.value.trim(), FORBIDDEN)) return this.refuse('special_chars');
    if (this.isLoading()) return;
    this.setBusy(true);
    const record = this.prepareData();
    try {
      if (await this.invalidExistName(this.existData()?._id ?? '', record.name)) {
        const label = this.i18n.text(this.label());
        await this.toast.danger(`${label || this.label()} ${this.say('already_exists')}`);
        return;
      }
      await new Promise(done => setTimeout(done, PAUSE));
      this.onNext.emit(record);
    } catch (error) {
      Logger.error('names of the contacts not read', error);
      await this.toast.danger(this.i18n.text('profile.invalid.unknown'));
    } finally {
      this.setBusy(false);
    }
  }

  prepareData(): NewStaffOrBranch {
    const { name, mainBranch, avatar } = this.form.getRawValue();
    const record = { name: name.trim(), avatar: avatar ?? '' };
    return this.type() === 'user' ? { mainBranch, role: this.existData()?.role ?? '', ...record } : record;
  }

  /** Whether another contact of any kind carries exactly this name. */
  async invalidExistName(ownId: string, name: string): Promise<boolean> {
    if (!this.db.instance) throw new Error('No account is open.');
    const range = { startkey: 'contacts:', endkey: 'contacts:\uffff', include_docs: true };
    const { rows } = await this.db.instance.allDocs<StaffOrBranch>(range);
    return rows.some(({ doc }) => doc?.name && doc._id !== ownId && doc.name.trim() === name);
  }

  gotoNewPin(): void {
    const userId = this.existData()?._id;
    if (userId && !this.isLoading()) this.onPin.emit({ userId });
  }

  back(): void {
    if (!this.isLoading()) this.onBack.emit(true);
  }

  private setBusy(busy: boolean): void {
    this.isLoading.set(busy);
    if (busy) this.form.controls.name.disable();
    else this.form.controls.name.enable();
  }

  private say(key: string): string {
    return textOf(ProfileFormComponent.TranslateMessages, key);
  }

  private async refuse(key: string): Promise<void> {
    await this.toast.danger(this.say(key));
  }
}
