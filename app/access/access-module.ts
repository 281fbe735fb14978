/*
 * Puts the PIN entry, the profile form and the shared widget modules behind one import. The avatar
 * uploader's module is imported here but not passed on.
 */
import { NgModule } from '@angular/core';
import { AvatarUploaderModule } from '../widgets/avatar-uploader';
import { SharedCommonModule, SharedFormsModule, SharedListModule } from '../widgets/shared';
import { ProfileFormComponent } from './form/profile-form-component';
import { PinComponent } from './pin/pin-component';

/**
 * Spread into the imports and the exports alike, so the two lists can't drift apart.
 */
const PARTS = [SharedCommonModule, SharedFormsModule, SharedListModule];

/** The PIN entry and the profile form, which the staff pages share. */
@NgModule({
  imports: [...PARTS, AvatarUploaderModule],
  declarations: [PinComponent, ProfileFormComponent],
  exports: [...PARTS, PinComponent, ProfileFormComponent],
})
export class AccessModule {}
