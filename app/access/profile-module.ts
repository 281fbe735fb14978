import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { AccessModule } from './access-module';
import { unlocked } from './lock-pass';
import { BranchComponent } from './profile/branch-component';
import { ProfilePage } from './profile/profile-page';

@NgModule({
  imports: [
    AccessModule,
    RouterModule.forChild([
      { path: '', component: ProfilePage },
      { path: 'user', component: ProfilePage, data: { type: 'user' }, canActivate: [unlocked] },
      { path: 'branch', component: ProfilePage, data: { type: 'branch' }, canActivate: [unlocked] },
    ]),
  ],
  declarations: [ProfilePage, BranchComponent],
})
export class ProfileModule {}
