import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { AccessModule } from './access-module';
import { LockPage } from './lock/lock-page';

@NgModule({
  imports: [AccessModule, RouterModule.forChild([{ path: '', component: LockPage }])],
  declarations: [LockPage],
})
export class LockModule {}
