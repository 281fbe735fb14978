// The shared widgets on pages of their own, for the tests beside this folder. No part of the program.
import {
  ChangeDetectionStrategy,
  Component,
  LOCALE_ID,
  inject,
  provideAppInitializer,
  provideZoneChangeDetection,
} from '@angular/core';
import { registerLocaleData } from '@angular/common';
import localeThai from '@angular/common/locales/th';
import { bootstrapApplication } from '@angular/platform-browser';
import { RouterOutlet, type Routes, provideRouter, withHashLocation } from '@angular/router';
import { IonApp, provideIonicAngular } from '@ionic/angular';
import { provideStore } from '@ngrx/store';
import { TranslateLoader, provideTranslateService } from '@ngx-translate/core';
import { provideToastr } from 'ngx-toastr';
import { ModalEnterAnimation, ModalLeaveAnimation, popoverLeaveAnimation } from '../../../app/platform/dialogs';
import { ScannerService } from '../../../app/platform/scanner';
import { I18nService, TranslationTables } from '../../../app/platform/texts';
import { AuthServices } from '../../../app/platform/auth';
import { CategoryServices } from '../../../app/services/categories';
import { StockInventoryServices } from '../../../app/services/stock';
import { categoryReducer } from '../../../app/store/categories';
import { FieldsPage, PlayedStock, playedCategories } from './fields-page';
import { ListPage } from './list-page';

/**
 * The import page is fetched when its route is first opened, so the other pages do not wait for
 * the grid.
 */
const routes: Routes = [
  { path: 'fields', component: FieldsPage },
  { path: 'list', component: ListPage },
  { path: 'import', loadComponent: async () => (await import('./import-page')).ImportPage },
];

@Component({
  selector: 'sv-root',
  imports: [IonApp, RouterOutlet],
  template: '<ion-app><router-outlet /></ion-app>',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
class Gallery {}

/**
 * Anything but en-US gives Thai. The query stands before the hash, so moving between routes leaves
 * it alone, and another language takes a new load of the page.
 */
const language = location.search.includes('en-US') ? 'en-US' : 'th-TH';
// Has to come before the start: Angular carries the data of en-US itself, but its pipes throw for
// th-TH until that locale is registered.
registerLocaleData(localeThai, 'th-TH');

// Gives the widgets what they inject, with played services where the real ones would want data.
// The store has the `category` slice alone, so a widget that selects from another slice needs its
// reducer added here. `useExisting` hands out the root instance of `PlayedStock`, which keeps one
// count of writes for whoever asks. Both initialisers run before the root component is created. A
// failed start goes to the console as an error, where the test's `Gallery` collects it as a
// complaint.
bootstrapApplication(Gallery, {
  providers: [
    provideZoneChangeDetection({ eventCoalescing: true, runCoalescing: true }),
    provideRouter(routes, withHashLocation()),
    provideIonicAngular({
      mode: 'ios',
      useSetInputAPI: true,
      modalEnter: ModalEnterAnimation,
      modalLeave: ModalLeaveAnimation,
      popoverLeave: popoverLeaveAnimation,
    }),
    provideTranslateService({ loader: { provide: TranslateLoader, useClass: TranslationTables } }),
    provideAppInitializer(() => inject(I18nService).setDefaultLang(language)),
    provideAppInitializer(() => inject(ScannerService).guard()),
    provideToastr(),
    provideStore({ category: categoryReducer }),
    { provide: LOCALE_ID, useValue: language },
    { provide: AuthServices, useValue: { getProfile: async () => ({}) } },
    { provide: CategoryServices, useValue: playedCategories },
    { provide: StockInventoryServices, useExisting: PlayedStock },
  ],
}).catch(console.error);
