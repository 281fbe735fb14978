/*
 * Declares four modals in one Angular module, so that their templates can use what the shared
 * common and form modules export; it exports nothing itself.
 */
import { NgModule } from '@angular/core';
import { SharedCommonModule, SharedFormsModule } from '../../widgets/shared';
import { AuthModal } from './auth-modal';
import { ForgetPasswordModal } from './forget-password-modal';
import { GuestModal } from './guest-modal';
import { JoinModal } from './join-modal';

@NgModule({
  imports: [SharedCommonModule, SharedFormsModule],
  declarations: [AuthModal, JoinModal, ForgetPasswordModal, GuestModal],
})
export class SignInModule {}
