/*
 * Routes the empty path below its mounting point to the lock page.
 */
import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { LockPage } from './lock/lock-page';

@NgModule({
  imports: [RouterModule.forChild([{ path: '', component: LockPage }])],
})
export class LockModule {}
