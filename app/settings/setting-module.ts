/*
 * Defines the routes of the settings area: one frame page whose child routes are the individual
 * settings. Pages with something to edit are built by a helper that attaches the question about
 * leaving, while the two policy pages are plain routes.
 */
import { NgModule, type Type, inject } from '@angular/core';
import { type Route, RouterModule } from '@angular/router';
import { type GuardedPage, LeavePageGuard } from '../core/ui';
import { CalculationSettingPage } from './branch/calculation-setting-page';
import { ReceiptSettingPage } from './branch/receipt-setting-page';
import { NotificationSettingPage, PermissionSettingPage, PosSettingPage } from './branch/switch-pages';
import { SettingPage } from './frame/setting-page';
import { LanguageSettingPage } from './language/language-setting-page';
import { PrivacyPolicyPage, TermsConditionsPage } from './policies/policy-pages';
import { PrintSettingPage } from './printing/print-setting-page';
import { ProfileEditPage } from './profile/profile-edit-page';
import { SoundSettingPage } from './sound/sound-setting-page';

/**
 * Angular runs the check in an injection context when the route is being left, which is why inject
 * works inside it. It passes on the page instance that is open, and the answer decides whether the
 * navigation goes ahead.
 */
const guarded = (path: string, component: Type<GuardedPage>): Route => ({
  path,
  component,
  canDeactivate: [(page: GuardedPage) => inject(LeavePageGuard).canDeactivate(page)],
});

/**
 * The redirect needs the full match: an empty path is the beginning of every address, so it would
 * otherwise catch the other children too. A new page that can hold unsaved input belongs in
 * guarded.
 */
@NgModule({
  imports: [
    RouterModule.forChild([
      {
        path: '',
        component: SettingPage,
        children: [
          { path: '', redirectTo: 'profile', pathMatch: 'full' },
          guarded('profile', ProfileEditPage),
          guarded('receipt', ReceiptSettingPage),
          guarded('calculation', CalculationSettingPage),
          guarded('pos', PosSettingPage),
          guarded('permission', PermissionSettingPage),
          guarded('notification', NotificationSettingPage),
          guarded('language', LanguageSettingPage),
          guarded('print', PrintSettingPage),
          guarded('sound', SoundSettingPage),
          { path: 'privacy_policy', component: PrivacyPolicyPage },
          { path: 'terms_conditions', component: TermsConditionsPage },
        ],
      },
    ]),
  ],
})
export class SettingModule {}
