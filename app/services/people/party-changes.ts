import { keyOf } from '../../../contracts/rules';
import type { CloudDatabaseApi } from '../../core/cloud';
import type { LocalDatabase } from '../../core/database';
import { type Stored, editRecord, report } from '../shared';
import { AVATAR, avatarFile } from './avatars';
import type { PartyFields } from './records';

interface ChangeOptions<Fields> {
  /** False leaves the stored picture alone, whatever the change says. */
  withPicture?: boolean;
  /** What is worked out from the whole record. */
  derive(merged: Fields): Partial<Fields>;
  /** Codes of a picture that couldn't be removed here or in the cloud. */
  codes: { picture: string; cloudPicture: string };
}

/**
 * Lays a change over a stored customer or contact. The picture is kept as a file beside the record, so the record
 * itself holds none; the answer carries the one that was given. Rejects when the record can't be read or written.
 */
export async function changeParty<Fields extends PartyFields>(
  db: LocalDatabase,
  dbCloud: CloudDatabaseApi,
  id: string,
  { avatar, ...change }: Fields,
  { withPicture = true, derive, codes }: ChangeOptions<Fields>,
): Promise<Stored<Fields>> {
  const file = avatarFile(avatar);
  // The address of the picture that the form shows, or no word about it: it stays.
  const isKept = !withPicture || avatar === undefined || (!file && !!avatar);
  let hadPicture = false;
  await editRecord<Fields>(
    db,
    () => db.one(id),
    ({ _attachments, ...stored }) => {
      hadPicture = !!_attachments;
      const merged = { ...stored, ...change, _id: id, _rev: stored._rev, avatar: '' };
      const record = { ...merged, ...derive(merged as unknown as Fields), _attachments: isKept ? _attachments : file };
      return { record: record as unknown as Stored<Fields> };
    },
  );
  if (!isKept && !file && hadPicture) await removePicture(db, dbCloud, id, codes);
  return { ...(await db.one<Stored<Fields>>(id)), avatar: avatar ?? '' };
}

/** Also the copy that once came from the cloud, and the cloud's own: it would come back. */
async function removePicture(
  db: LocalDatabase,
  dbCloud: CloudDatabaseApi,
  id: string,
  codes: ChangeOptions<never>['codes'],
): Promise<void> {
  try {
    const { _attachments, _rev } = await db.one(id);
    if (_attachments) await db.instance!.removeAttachment(id, AVATAR, _rev!);
  } catch (error) {
    report(codes.picture, error, { _id: id });
  }
  try {
    await dbCloud.deleteAttachment(`${id.slice(0, id.indexOf(':'))}/${keyOf(id)}/${AVATAR}`);
  } catch (error) {
    report(codes.cloudPicture, error, { _id: id });
  }
}
