import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { Logger } from '../../core/logger';
import { RoutePreloadingStrategy } from '../../platform/routing';
import { SoundService } from '../../platform/sounds';

const FIRST_PAGES = ['pos', 'inventory', 'category', 'receipts', 'database', 'setting', 'notifications'];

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
  private readonly snd = inject(SoundService);

  ionViewDidEnter(): void {
    void this.preloadModules();
    this.preloadSounds().catch((error: unknown) => Logger.warn('sounds not loaded ahead', error));
  }

  async preloadModules(path?: string): Promise<void> {
    for (const route of path ? [path] : FIRST_PAGES) await this.preloaderService.preloadRoute(route);
  }

  async preloadSounds(): Promise<void> {
    for (const [name, file] of SOUNDS) await this.snd.preload(name, file);
  }
}
