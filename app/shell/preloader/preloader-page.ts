/*
 * Draws nothing itself; entering it starts two independent jobs, one for route modules and one for
 * sounds. The sale screen's route is loaded at once, the others only after the store reports the
 * shop ready. Within each job the loads run one after another.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Store } from '@ngrx/store';
import { filter, firstValueFrom } from 'rxjs';
import { Logger } from '../../core/logger';
import { RoutePreloadingStrategy } from '../../platform/routing';
import { SoundService } from '../../platform/sounds';
import { selectShopReady } from '../../store';

const NEXT_PAGES = ['inventory', 'promotion', 'category', 'receipts', 'database', 'setting', 'notifications'];

const SOUNDS = [
  ['sfx', 'assets/snds/key_sfx.mp3'],
  ['clear', 'assets/snds/key_clear.mp3'],
  ['scanner_success1', 'assets/snds/CursorSelect.mp3'],
  ['scanner_success2', 'assets/snds/pipeHit_04.mp3'],
  ['scanner_failed', 'assets/snds/Twang1.mp3'],
] as const;

/** Warms the pages and sounds that come next, while the account's database opens. */
@Component({
  selector: 'sv-preloader-page',
  template: '',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PreloaderPage {
  private readonly preloaderService = inject(RoutePreloadingStrategy);
  private readonly store = inject(Store);
  private readonly snd = inject(SoundService);

  ionViewDidEnter(): void {
    void this.preloadModules();
    // Sounds are a convenience: a failure is logged and leaves the loading of the routes
    // untouched.
    this.preloadSounds().catch((error: unknown) => Logger.warn('sounds not loaded ahead', error));
  }

  async preloadModules(): Promise<void> {
    await this.preloaderService.preloadRoute('pos');
    // The start is for the sale screen alone: the other pages take the pauses after it.
    await firstValueFrom(this.store.select(selectShopReady).pipe(filter(Boolean)));
    for (const route of NEXT_PAGES) {
      // Waits for an idle moment before each route, not just once, so the user's input gets its
      // turn between two loads.
      await new Promise(idle => requestIdleCallback(idle));
      await this.preloaderService.preloadRoute(route);
    }
  }

  async preloadSounds(): Promise<void> {
    // The first sound that fails ends the loop, and those after it in the list are not loaded
    // ahead.
    for (const [name, file] of SOUNDS) await this.snd.preload(name, file);
  }
}
