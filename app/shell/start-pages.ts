import { provideZoneChangeDetection } from '@angular/core';
import { platformBrowser } from '@angular/platform-browser';
import { Logger } from '../core/logger';
import { BuildSettings } from '../platform/build-settings';
import { programVersion } from '../platform/host';
import { AppModule } from './app-module';
import { startErrorReports } from './error-reports';

/** Starts the pages of this window. */
export function startPages(): void {
  keepFunctionKeys();
  if (BuildSettings.production) startErrorReports(`${BuildSettings.appSlug}@${programVersion()}`);
  platformBrowser()
    // Without this the framework looks at signals and clicks only: what the host says would wait for the next key.
    .bootstrapModule(AppModule, {
      applicationProviders: [provideZoneChangeDetection({ eventCoalescing: true, runCoalescing: true })],
    })
    .catch((error: unknown) => Logger.error('pages not started', error));
}

/** All function keys belong to the program from the first moment: F5 opens something here and reloads nothing. */
function keepFunctionKeys(): void {
  window.addEventListener(
    'keydown',
    event => {
      // With Alt they are the window's own: Alt and F4 close it.
      if (!event.altKey && /^F\d{1,2}$/.test(event.key)) event.preventDefault();
    },
    { capture: true },
  );
}
