import type { Attachment } from '../../../contracts/database';
import { readFileAddress } from '../../../contracts/gateway';
import { collectionOf, keyOf } from '../../../contracts/rules';
import { type AttachmentService, PictureCache, type PictureMap } from '../../core/attachments';
import { base64Of } from '../../core/database';

export const AVATAR = 'avatar.jpg';
const AVATAR_TYPE = 'image/jpeg';

/** A picture as the forms give it: a data URL or bare base64, alone or with its content type. */
export type Avatar = string | { data?: string; contentType?: string };

/** The attachment that a given picture becomes; nothing when none is given. */
export function avatarFile(avatar: Avatar | null | undefined): Record<string, Attachment> | undefined {
  const { data, contentType } = typeof avatar === 'string' ? { data: avatar } : (avatar ?? {});
  // The address of a picture that a page already shows is no picture.
  if (!data || data.startsWith('blob:') || readFileAddress(data)) return undefined;
  const [head, body] = data.split(',');
  return { [AVATAR]: { content_type: contentType || AVATAR_TYPE, data: body ?? head } };
}

/** Anybody with an id: it says where the picture is kept. */
export type Pictured = { _id: string; _rev?: string };

const place = ({ _id, _rev }: Pictured) => ({ _id, _rev, docId: keyOf(_id), baseModelName: collectionOf(_id) });

/** The bytes of a record's picture; fetched from the cloud when they aren't here, unless told otherwise. */
export async function avatarOf(
  attachments: AttachmentService,
  record: Pictured,
  fetches = true,
): Promise<Blob | undefined> {
  const found = await attachments.getAttachment(place(record), AVATAR, AVATAR_TYPE, fetches);
  if (!found) return undefined;
  if (found instanceof Uint8Array) return new Blob([found], { type: AVATAR_TYPE });
  // An address: the file could be found but not kept.
  const file = typeof found === 'string' ? await (await fetch(found)).blob() : found;
  return file.size ? file : undefined;
}

/** Fills the picture cache of the window; without `fetches` only with what is on this computer. */
export function cacheAvatars(
  attachments: AttachmentService,
  records: readonly Pictured[],
  options?: { placeholderPicture?: string; type?: 'base64' },
  fetches = true,
): Promise<PictureMap> {
  const { ContactAvatars } = PictureCache;
  return attachments.loadAttachment(ContactAvatars, AVATAR, AVATAR_TYPE, records.map(place), options, fetches);
}

export const dataUrlOf = async (file: Blob): Promise<string> =>
  `data:${file.type || AVATAR_TYPE};base64,${await base64Of(file)}`;
