import type { Attachment } from '../../../contracts/database';

export const AVATAR = 'avatar.jpg';
export const AVATAR_TYPE = 'image/jpeg';

/** A picture as the forms give it: a data URL or bare base64, alone or with its content type. */
export type Avatar = string | { data?: string; contentType?: string };

/** The attachment that a given picture becomes; nothing when none is given. */
export function avatarFile(avatar: Avatar | null | undefined): Record<string, Attachment> | undefined {
  const { data, contentType } = typeof avatar === 'string' ? { data: avatar } : (avatar ?? {});
  // The address of a picture that a page already shows is no picture.
  if (!data || data.startsWith('blob:')) return undefined;
  const [head, body] = data.split(',');
  return { [AVATAR]: { content_type: contentType || AVATAR_TYPE, data: body ?? head } };
}
