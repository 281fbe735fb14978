/*
 * Sets up the services that the application shares and starts it. Angular runs the initializers,
 * which fetch the texts and set up the scanner guard, and waits for them before the root component
 * is created. Texts that can't be read are logged and don't stop the start. The database and the
 * cloud are both obtained through the desktop bridge, and the aliases made with useExisting hand
 * out the instance that already exists instead of a second one.
 */
import { registerLocaleData } from '@angular/common';
import localeThai from '@angular/common/locales/th';
import {
  type ApplicationRef,
  type DoBootstrap,
  ErrorHandler,
  LOCALE_ID,
  NgModule,
  inject,
  provideAppInitializer,
} from '@angular/core';
import { BrowserModule } from '@angular/platform-browser';
import { RouteReuseStrategy, RouterModule } from '@angular/router';
import { IonicRouteStrategy, provideIonicAngular } from '@ionic/angular';
import { TranslateLoader, provideTranslateService } from '@ngx-translate/core';
import { setDefaultOptions } from 'date-fns';
import { enUS, th } from 'date-fns/locale';
import { provideToastr } from 'ngx-toastr';
import { CLOUD_SERVICE } from '../core/cloud';
import { DATABASE_SERVICE, LocalDatabase } from '../core/database';
import { Logger } from '../core/logger';
import { LeavePageHost } from '../core/ui';
import { ModalEnterAnimation, ModalLeaveAnimation, popoverLeaveAnimation } from '../platform/dialogs';
import { DesktopBridge, SETTINGS_DATABASE } from '../platform/host';
import { LeavePageQuestion } from '../platform/leave-page';
import { RoutePreloadingStrategy } from '../platform/routing';
import { ScannerService } from '../platform/scanner';
import { TranslationTables } from '../platform/texts';
import { provideAppStore } from '../store';
import { UncaughtErrors } from './error-reports';
import { LanguageStart, Root } from './root';
import { routes } from './routes';

// Angular brings just the data for American English. Without this line its date and number pipes
// would throw for th-TH.
registerLocaleData(localeThai, 'th-TH');

/** The language in which this page load writes dates and numbers; a change takes effect with the next load. */
function pageLanguage(): 'th-TH' | 'en-US' {
  // The match is exact: with nothing stored, or with a plain 'en', the page is in Thai.
  const isEnglish = localStorage.getItem('app_config_language') === 'en-US';
  // The factory of LOCALE_ID also sets the defaults of date-fns, so dates written by either agree
  // in language. This happens when the token is first asked for. The week starts on Monday in both
  // languages, so a Sunday belongs to the week that began six days earlier.
  setDefaultOptions({ locale: isEnglish ? enUS : th, weekStartsOn: 1 });
  return isEnglish ? 'en-US' : 'th-TH';
}

/** The root of every window: what all its pages share, once. */
@NgModule({
  imports: [
    BrowserModule,
    RouterModule.forRoot(routes, { useHash: true, preloadingStrategy: RoutePreloadingStrategy }),
  ],
  providers: [
    provideIonicAngular({
      mode: 'ios',
      rippleEffect: false,
      backButtonText: 'ย้อนกลับ',
      useSetInputAPI: true,
      modalEnter: ModalEnterAnimation,
      modalLeave: ModalLeaveAnimation,
      popoverLeave: popoverLeaveAnimation,
    }),
    provideTranslateService({ loader: { provide: TranslateLoader, useClass: TranslationTables } }),
    // The first thing that a window shows has its words already.
    provideAppInitializer(() =>
      inject(LanguageStart)
        .initialTranslate()
        .catch((error: unknown) => Logger.error('texts not read', error)),
    ),
    provideAppInitializer(() => inject(ScannerService).guard()),
    provideToastr({ maxOpened: 5, autoDismiss: true, newestOnTop: true }),
    provideAppStore(),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    { provide: LOCALE_ID, useFactory: pageLanguage },
    { provide: ErrorHandler, useClass: UncaughtErrors },
    {
      provide: DATABASE_SERVICE,
      // Runs when the token is first injected, and the result is then shared by those who ask for
      // it.
      useFactory: (bridge: DesktopBridge) => bridge.service('database'),
      deps: [DesktopBridge],
    },
    { provide: CLOUD_SERVICE, useFactory: (bridge: DesktopBridge) => bridge.service('cloud'), deps: [DesktopBridge] },
    { provide: SETTINGS_DATABASE, useExisting: LocalDatabase },
    { provide: LeavePageHost, useExisting: LeavePageQuestion },
  ],
})
export class AppModule implements DoBootstrap {
  /**
   * The module lists no bootstrap component, so Angular calls this hook instead, once the
   * initializers are done. Without it nothing would appear.
   */
  ngDoBootstrap(application: ApplicationRef): void {
    application.bootstrap(Root);
  }
}
