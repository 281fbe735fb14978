import { ChangeDetectorRef, Directive, ElementRef, type OnInit, computed, inject, signal } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { Router } from '@angular/router';
import { MAIN_BRANCH } from '../../../contracts/rules';
import { Logger } from '../../core/logger';
import { type GuardedPage, LeavePageGuard } from '../../core/ui';
import { type ShownToast, ToastService } from '../../platform/alerts';
import { AppServices } from '../../platform/host';
import { I18nService } from '../../platform/texts';
import { focusFault, showFaults } from '../../widgets/text-fields';

const OWNER_NOTICE_TIME = 2000;

/**
 * What every settings page with a form does alike: load, know whether anything is unsaved, save once at a time and
 * say how it went. The frame's outlet makes a page anew for each visit.
 */
@Directive()
export abstract class SettingsFormPage implements OnInit, GuardedPage {
  abstract readonly form: FormGroup;
  /** The page's group of texts, with its `alert` and `button.submit`. */
  abstract readonly texts: string;
  /** The name under which the page holds the keyboard, so that the keys of other pages stay silent. */
  protected abstract readonly view: string;
  protected readonly hasOwnerRule: boolean = true;

  readonly ready = signal(false);
  readonly isUnreadable = signal(false);
  readonly isLoading = signal(false);
  protected readonly isBusy = computed(() => !this.ready() || this.isLoading());

  protected readonly app = inject(AppServices);
  protected readonly toast = inject(ToastService);
  protected readonly i18n = inject(I18nService);
  protected readonly router = inject(Router);
  protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly guard = inject(LeavePageGuard);
  private readonly changes = inject(ChangeDetectorRef);
  private savedState = '';
  /** The toast of the last save, while it is on show. */
  private savedNotice: ShownToast | undefined;

  get isDisable(): boolean {
    return this.hasOwnerRule && this.app.user?.role !== 'leader';
  }

  get isChange(): boolean {
    return this.ready() && this.state() !== this.savedState;
  }

  protected get branchId(): string {
    return this.app.branch?._id ?? MAIN_BRANCH;
  }

  ngOnInit(): void {
    this.app.view = this.view;
    if (this.isDisable) {
      this.form.disable();
      void this.toast.warning(this.alert('only_leader'), false, false, false, OWNER_NOTICE_TIME);
    }
    void this.enter();
  }

  async enter(): Promise<void> {
    this.ready.set(false);
    this.isUnreadable.set(false);
    try {
      await this.load();
      this.savedState = this.state();
      this.ready.set(true);
      // Chips, tags and choices read the form's values, which are no signals.
      this.changes.markForCheck();
    } catch (error) {
      Logger.error('settings not read', this.texts, error);
      this.isUnreadable.set(true);
    }
  }

  async submit(): Promise<void> {
    if (this.isBusy() || this.isDisable) return;
    // A write is over long before the second click of a double click.
    if (this.savedNotice && !this.isChange) return;
    if (showFaults(this.form)) {
      focusFault(this.element);
      return void this.toast.danger(this.alert('unknown'));
    }
    this.isLoading.set(true);
    // What is typed while the write is under way stays unsaved.
    const state = this.state();
    try {
      if (!(await this.save())) return;
      this.savedState = state;
      await this.saySaved();
    } catch (error) {
      Logger.warn('settings not saved', this.texts, error);
      void this.toast.danger(this.alert('please_try_again_later'));
    } finally {
      this.isLoading.set(false);
    }
  }

  async close(): Promise<void> {
    await this.router.navigateByUrl('/setting', { replaceUrl: true });
  }

  canDeactivate(): boolean {
    return this.isDisable || !this.isChange;
  }

  /** Asks as leaving does, for the ways out that are no navigation. True when nothing unsaved is left. */
  async dropChanges(): Promise<boolean> {
    if (this.canDeactivate()) return true;
    if (!(await this.guard.canDeactivate(this))) return false;
    await this.enter();
    return true;
  }

  /** Reads what is stored and fills the form. */
  protected abstract load(): Promise<void>;

  /** Rejects when the write failed. False when the page itself has held it back, and has said why. */
  protected abstract save(): Promise<boolean>;

  protected successText(): string {
    return this.alert('successfully');
  }

  private async saySaved(): Promise<void> {
    const notice = (this.savedNotice = await this.toast.success(this.successText()));
    notice?.onHidden.subscribe(() => {
      if (this.savedNotice === notice) this.savedNotice = undefined;
    });
  }

  private alert(name: string): string {
    return this.i18n.text(`${this.texts}.alert.${name}`);
  }

  /** Blanks around a text are never stored, so they are no change. */
  private state(): string {
    return JSON.stringify(this.form.getRawValue(), (_, value: unknown) =>
      typeof value === 'string' ? value.trim() : value,
    );
  }
}
