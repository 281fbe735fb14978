/*
 * Passes on the uploader and the type of its refusals.
 */
import { AvatarUploader } from './avatar-uploader';

export { AvatarUploader };
export type { RefusedPicture } from './avatar-uploader';
