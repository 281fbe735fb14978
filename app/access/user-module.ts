/*
 * Routes the PIN page and the manage page as children of one shell page, each behind its own
 * guard: managing asks for unlocked, while a new PIN uses unlockedOrFirstOwnerPin. The parameter
 * names must match those the pages read.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { unlocked, unlockedOrFirstOwnerPin } from './lock-pass';
import { ManagePage } from './user/manage-page';
import { NewPinPage } from './user/new-pin-page';
import { UserPage } from './user/user-page';

@NgModule({
  imports: [
    RouterModule.forChild([
      {
        path: '',
        component: UserPage,
        children: [
          { path: 'newpin/:userId', component: NewPinPage, canActivate: [unlockedOrFirstOwnerPin] },
          { path: 'manage/:contactId', component: ManagePage, canActivate: [unlocked] },
        ],
      },
    ]),
  ],
})
export class UserModule {}
