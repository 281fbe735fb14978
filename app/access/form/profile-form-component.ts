/*
 * Edits the name, picture and main-branch flag of one record and emits the result. The first
 * values are copied from the input into the form once, at init, so a later change of that input
 * does not reach the fields, though the id and role are read from it afresh. A submit goes from
 * the checks on the typed name to the lookup for a duplicate, and a record is emitted only after
 * both. While the lookup runs, a loading flag blocks a second submit as well as the ways to the
 * PIN and back.
 */
import {
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  type OnInit,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormBuilder, Validators } from '@angular/forms';
import { addIcons } from 'ionicons';
import { personOutline, storefrontOutline } from 'ionicons/icons';
import { Logger } from '../../core/logger';
import { hasSpecialCharacter } from '../../core/utils';
import { focusFirst, whenShown } from '../../platform/keyboard';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { AvatarUploader } from '../../widgets/avatar-uploader';
import { type NewStaffOrBranch, ShopServices } from '../../services/people';
import type { StaffOrBranch } from '../../store';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';

addIcons({ personOutline, storefrontOutline });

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
  imports: [SharedCommonModule, SharedFormsModule, AvatarUploader],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfileFormComponent implements OnInit {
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

  /**
   * Undefined until the control first emits. The subscription exists before ngOnInit sets the
   * form, so the first picture arrives through it too.
   */
  protected readonly avatar = toSignal(this.form.controls.avatar.valueChanges);

  private readonly shopServices = inject(ShopServices);
  private readonly i18n = inject(I18nService);
  private readonly toast = inject(ToastService);
  private readonly nameField = viewChild.required<ElementRef<HTMLInputElement>>('nameField');
  private readonly uploader = viewChild.required(AvatarUploader);

  constructor() {
    // The name field is a required view child, which throws when read before the view exists, so
    // it is read in the callback and not in the constructor itself.
    whenShown(() => focusFirst(this.nameField().nativeElement, 'sv-profile-form-component'));
  }

  ngOnInit(): void {
    const { avatar, mainBranch, name } = this.existData() ?? {};
    // setValue demands a value for every control, hence the fallbacks. Without a record the name
    // and picture are empty, and mainBranch becomes false although the form was built with true.
    this.form.setValue({
      avatar: typeof avatar === 'string' ? avatar : '',
      mainBranch: mainBranch === true,
      name: name?.trim() ?? '',
    });
  }

  changeAvatar(): void {
    this.uploader().onClickOpenCameraMethod();
  }

  async onSubmit(): Promise<void> {
    this.toast.dismiss();
    const { name } = this.form.controls;
    // Four blanks satisfy both required and minLength(4), so the trimmed name is tested as well.
    if (this.form.invalid || !name.value.trim()) {
      this.form.markAllAsTouched();
      this.form.markAllAsDirty();
      return this.refuse('profile.profile_form.toast.something_wrong');
    }
    if (hasSpecialCharacter(name.value.trim(), FORBIDDEN))
      return this.refuse('profile.profile_form.toast.special_chars');
    // No await stands between this test and the setting of the flag, so a second press during the
    // lookup ends here.
    if (this.isLoading()) return;
    this.isLoading.set(true);
    // Taken before the await: the name that is looked up is then the one that is emitted, even if
    // somebody types on meanwhile.
    const record = this.prepareData();
    try {
      if (await this.shopServices.isNameTaken(record.name, this.existData()?._id)) {
        const label = this.i18n.text(this.label());
        await this.toast.danger(`${label} ${this.i18n.text('profile.profile_form.toast.already_exists')}`);
        return;
      }
      this.onNext.emit(record);
    } catch (error) {
      // When the lookup fails, nobody knows whether the name is free, so nothing is emitted and
      // the form stays open for another try.
      Logger.error('names of the contacts not read', error);
      await this.toast.danger(this.i18n.text('profile.invalid.unknown'));
    } finally {
      // Runs after the return for a taken name too; otherwise the form would stay blocked.
      this.isLoading.set(false);
    }
  }

  prepareData(): NewStaffOrBranch {
    const { name, mainBranch, avatar } = this.form.getRawValue();
    const record = { name: name.trim(), avatar: avatar ?? '' };
    // A staff member's record carries mainBranch and the role, '' if there is none yet; a branch
    // gets just the trimmed name and the picture.
    return this.type() === 'user' ? { mainBranch, role: this.existData()?.role ?? '', ...record } : record;
  }

  /**
   * A new record has no id to which a PIN could belong, so nothing is emitted for it.
   */
  gotoNewPin(): void {
    const userId = this.existData()?._id;
    if (userId && !this.isLoading()) this.onPin.emit({ userId });
  }

  back(): void {
    if (!this.isLoading()) this.onBack.emit(true);
  }

  private async refuse(key: string): Promise<void> {
    await this.toast.danger(this.i18n.text(key));
  }
}
