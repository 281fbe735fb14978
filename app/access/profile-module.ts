/*
 * Shows one page under three paths. "user" and "branch" hand it a type through the route's data
 * and need a pass; the empty path needs none.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { unlocked } from './lock-pass';
import { ProfilePage } from './profile/profile-page';

@NgModule({
  imports: [
    RouterModule.forChild([
      { path: '', component: ProfilePage },
      { path: 'user', component: ProfilePage, data: { type: 'user' }, canActivate: [unlocked] },
      { path: 'branch', component: ProfilePage, data: { type: 'branch' }, canActivate: [unlocked] },
    ]),
  ],
})
export class ProfileModule {}
