import type { Attachment, StoredDocument } from '../../../contracts/database';

export const PICTURE = 'pictureURL.jpg';

type Attachments = Record<string, Attachment>;

/**
 * The attachments that belong to a record after the form's picture: a page-local address stands for the picture
 * already stored, other content is a new picture, and no picture takes the stored one away.
 */
export function picturesAfter(picture: string | undefined, stored: StoredDocument['_attachments']): Attachments {
  if (!picture) return {};
  if (picture.includes('blob:')) return { ...stored };
  return { [PICTURE]: { content_type: 'image/jpeg', data: picture.slice(picture.indexOf(',') + 1) } };
}
