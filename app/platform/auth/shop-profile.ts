import type { Attachment, StoredDocument } from '../../../contracts/database';

export const PROFILE_ID = 'contacts:profile';
export const PROFILE_PICTURE = 'avatar.jpg';

/** The picture of the shop's profile: a data URL, or one with its content type. */
export type ProfilePicture = string | { data: string; contentType?: string };

export type ProfileChanges = Record<string, unknown> & { name?: string; avatar?: ProfilePicture };

/** What happens to the stored picture. */
export type PictureStep = 'keep' | 'replace' | 'remove';

export function pictureStep(stored: StoredDocument | undefined, avatar: ProfileChanges['avatar']): PictureStep {
  // The form still shows the stored picture.
  if (typeof avatar === 'string' && avatar.startsWith('blob:')) return 'keep';
  if (avatar) return 'replace';
  return stored?._attachments ? 'remove' : 'keep';
}

export function pictureFile(picture: ProfilePicture): Attachment {
  const { data, contentType } = typeof picture === 'string' ? { data: picture } : picture;
  return { content_type: contentType || 'image/jpeg', data: data.slice(data.indexOf(',') + 1) };
}

/** Latin letters, digits and Thai consonants of the name, and the time. */
export function profileSlug(name: string, now: Date): string {
  return `${name.replace(/[^A-Za-z0-9\u0e01-\u0e2e]/g, '').toUpperCase()}:${now.toISOString()}`;
}
