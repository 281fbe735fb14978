/*
 * Draws the progress of a long step from values that others send through `PreloaderService`. The
 * component registers itself there, so that the service can present and dismiss it, and listens to
 * `onChange`, from which `show` fills the signals the template reads. Resetting takes the same way
 * through the service. The shop's logo is fetched separately and never holds up the overlay.
 */
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  type OnDestroy,
  computed,
  inject,
  output,
  signal,
} from '@angular/core';
import type { Subscription } from 'rxjs';
import { Logger } from '../../core/logger';
import { type PreloaderOverlay, PreloaderService, type PreloaderValues } from '../../platform/preloader';
import { ShopServices } from '../../services/people';
import { SharedCommonModule } from '../../widgets/shared';

const LOGO_KEY = 'logo';
const MAIN_BRANCH = 'contacts:profile';

/** Covers the window while a long step runs that the user must wait for. */
@Component({
  selector: 'sv-preloader',
  templateUrl: './preloader.html',
  styleUrl: './preloader.css',
  imports: [SharedCommonModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class Preloader implements PreloaderOverlay, AfterViewInit, OnDestroy {
  readonly onStart = output<void>();
  readonly onFinish = output<void>();

  readonly title = signal('');
  readonly currentBytes = signal(0);
  readonly totalBytes = signal(0);
  readonly width = signal(0);
  readonly logo = signal<string | undefined>(undefined);
  readonly isStart = signal(false);
  /**
   * Follows from the width alone, so it turns false again as soon as `dismiss` sets the width to
   * 0.
   */
  readonly isDone = computed(() => this.width() >= 100);

  private readonly preloader = inject(PreloaderService);
  private readonly shopServices = inject(ShopServices);
  private subscription: Subscription | undefined;

  ngAfterViewInit(): void {
    // Waits for the view, so the service gets hold of the overlay only once its template exists.
    this.preloader.setComponent(this);
    this.subscription = this.preloader.onChange.subscribe(values => this.show(values));
  }

  ngOnDestroy(): void {
    this.subscription?.unsubscribe();
    this.preloader.setComponent();
  }

  present(): void {
    this.reset();
    // Not awaited: the overlay appears at once, and the logo joins it when it has been read.
    this.getShopLogo().catch((error: unknown) => Logger.warn('shop logo not read', error));
    this.isStart.set(true);
  }

  dismiss(): void {
    this.isStart.set(false);
    // Cleared by hand, because `show` leaves the width alone when the total is 0, which is what
    // `reset` sends.
    this.width.set(0);
    this.title.set('');
    this.reset();
  }

  setTitle(title: string): void {
    this.title.set(title);
  }

  reset(): void {
    this.preloader.update({ currentBytes: 0, totalBytes: 0 });
  }

  /** Read once from the branch's picture, then kept for the starts to come. */
  async getShopLogo(branchId = MAIN_BRANCH): Promise<string | undefined> {
    const kept = localStorage.getItem(LOGO_KEY);
    if (kept) {
      this.logo.set(kept);
      return kept;
    }
    // Presented once more while it is shown, the picture stays until the new one is there.
    if (!this.isStart()) this.logo.set(undefined);
    const picture = await this.shopServices.loadAvatarURL({ _id: branchId }, true);
    // Anything but a Blob counts as no picture. Then nothing is stored, and the next start asks
    // again.
    const logo = picture instanceof Blob ? await readAsDataAddress(picture) : undefined;
    this.logo.set(logo);
    if (logo) localStorage.setItem(LOGO_KEY, logo);
    return logo;
  }

  private show({ title, currentBytes = 0, totalBytes = 0 }: PreloaderValues): void {
    // An update without a title keeps the one already shown.
    if (title) this.title.set(title);
    this.currentBytes.set(Math.max(0, currentBytes));
    this.totalBytes.set(Math.max(0, totalBytes));
    // Without a total there is no percentage to work out, and neither event is emitted.
    if (!(totalBytes > 0)) return;
    // 50 of 200 bytes gives 25 and emits `onStart`; 200 of 200 gives 100 and emits `onFinish`.
    // `onStart` therefore comes with each update short of the total, not just the first.
    this.width.set((100 * this.currentBytes()) / totalBytes);
    if (currentBytes < totalBytes) this.onStart.emit();
    else this.onFinish.emit();
  }
}

/**
 * Turns the picture into a data URL, a plain string that `localStorage` can hold, which a Blob is
 * not.
 */
function readAsDataAddress(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('picture not read'));
    reader.readAsDataURL(picture);
  });
}
