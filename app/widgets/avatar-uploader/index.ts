import { NgModule } from '@angular/core';
import { AvatarUploader } from './avatar-uploader';

export { AvatarUploader };
export type { RefusedPicture } from './avatar-uploader';

@NgModule({ imports: [AvatarUploader], exports: [AvatarUploader] })
export class AvatarUploaderModule {}
