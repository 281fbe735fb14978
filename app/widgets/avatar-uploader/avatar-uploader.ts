/*
 * Takes one picture from a drop or a file chooser, checks its type and size, has it compressed and
 * hands the result to the surrounding form. Both ways in meet in `take`, which ends either in
 * `setValue`, where the form and the page learn the new value, or in `refuse`, where the page gets
 * the details and the user a toast. The plain fields aren't signals, so code that changes them
 * also marks the view for checking.
 */
import {
  ChangeDetectionStrategy,
  ChangeDetectorRef,
  Component,
  type ElementRef,
  forwardRef,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { type ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { cameraOutline, close } from 'ionicons/icons';
import { Logger } from '../../core/logger';
import { ToastService } from '../../platform/alerts';
import { I18nService } from '../../platform/texts';
import { compressPicture } from './compress-picture';

addIcons({ cameraOutline, close });

const TYPES = ['image/jpeg', 'image/jpg', 'image/png'];

/**
 * Which of the three last fields is present tells the reason, so a page can branch with
 * `'maxFileSize' in refused`.
 */
export type RefusedPicture = { file: File; fileSize: number } & (
  { fileType: true } | { maxFileSize: number } | { error: unknown }
);

/** The form control with which a record gets its picture: dropped or chosen, made small, held as a data address. */
@Component({
  selector: 'sv-avatar-uploader',
  imports: [IonIcon, IonSpinner, TranslatePipe],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => AvatarUploader), multi: true }],
  templateUrl: './avatar-uploader.html',
  styleUrl: './avatar-uploader.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AvatarUploader implements ControlValueAccessor {
  readonly dropZone = input(false);
  /** In bytes; a file of this size is refused. 0 sets no limit. */
  readonly maxFileSize = input(2_097_152);
  readonly label = input('ขนาดของรูปภาพแนะนำ 160x160 หรือ 1:1');
  readonly disabled = input(false);
  readonly tabIndex = input(-1);
  readonly onCompleted = output<string | undefined>();
  readonly onError = output<RefusedPicture>();

  picture = '';
  loading = false;
  /**
   * Set by the form through `setDisabledState`, apart from the `disabled` input; either one is
   * enough to block the control.
   */
  locked = false;

  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');
  private readonly toast = inject(ToastService);
  private readonly i18n = inject(I18nService);
  private readonly changes = inject(ChangeDetectorRef);
  private report: (value: string | undefined) => void = () => undefined;

  get isDisabled(): boolean {
    return this.disabled() || this.locked;
  }

  /**
   * Reports nothing back: the value comes from the form, and null or undefined becomes the empty
   * text.
   */
  writeValue(value: string | null | undefined): void {
    this.picture = value ?? '';
    this.changes.markForCheck();
  }

  registerOnChange(report: (value: string | undefined) => void): void {
    this.report = report;
  }

  registerOnTouched(): void {
    // A picture is never asked for, so nothing depends on a touch.
  }

  setDisabledState(disabled: boolean): void {
    this.locked = disabled;
    this.changes.markForCheck();
  }

  /** A page that shows the picture itself keeps this control hidden and opens the choice with it. */
  onClickOpenCameraMethod(): void {
    if (!this.isDisabled) this.chooser().nativeElement.click();
  }

  onDrop(event: DragEvent): void {
    // Without this the browser would open the dropped file in place of the page.
    event.preventDefault();
    // Of several dropped files only the first is taken; a drop without files, such as dragged
    // text, ends in `take` at once.
    void this.take(event.dataTransfer?.files[0]);
  }

  onChoose(input: HTMLInputElement): void {
    void this.take(input.files?.[0]);
    // The same file can then be chosen again.
    input.value = '';
  }

  delete(): void {
    if (!this.isDisabled) this.setValue(undefined);
  }

  async take(file: File | undefined): Promise<void> {
    // While a picture is being compressed a second one is ignored, not queued, so two results
    // can't overtake each other.
    if (!file || this.isDisabled || this.loading) return;
    const fileSize = file.size;
    const maxFileSize = this.maxFileSize();
    if (!TYPES.includes(file.type)) return this.refuse('file_type', { fileType: true, fileSize, file });
    // With the default limit a file of 2,097,151 bytes passes and one of 2,097,152 is refused. The
    // size is that of the file as chosen, before compression.
    if (maxFileSize > 0 && fileSize >= maxFileSize)
      return this.refuse('max_file_size', { maxFileSize, fileSize, file });
    // Set only after the checks, so a file refused by them never shows the spinner.
    this.loading = true;
    this.changes.markForCheck();
    try {
      this.setValue(await compressPicture(file));
    } catch (error) {
      Logger.warn('picture not compressed', error);
      // Awaited inside the `try` statement, so `loading` stays true until the toast's promise has
      // settled. The former picture is kept.
      await this.refuse('unknown', { error, fileSize, file });
    } finally {
      this.loading = false;
      this.changes.markForCheck();
    }
  }

  private setValue(value: string | undefined): void {
    this.picture = value ?? '';
    this.report(value);
    this.onCompleted.emit(value);
    this.changes.markForCheck();
  }

  private async refuse(reason: string, refused: RefusedPicture): Promise<void> {
    this.onError.emit(refused);
    await this.toast.danger(this.i18n.text(`avatar_uploader.invalid_form.${reason}`));
  }
}
