import { increment, type CloudWrite, type FieldMap } from '../../contracts/cloud';
import { applyWrite, changedFields, sameValue } from '../../contracts/record-changes';
import { toNumber, withoutNoise } from '../../contracts/rules';

export interface StoryStep extends Pick<CloudWrite, 'kind' | 'fields'> {
  /** The stamp that it first had. */
  at: string;
  /**
   * - `making`: the write that began the record; `change`: any other, which waits as long as there is no record
   * - `copy`: the record as a till has it; `stand-in`: the same, but only until its making has come
   * - `later`: what was written since the server was put back
   */
  role: 'making' | 'change' | 'copy' | 'stand-in' | 'later';
}

/**
 * What is known of a record whose writes come again. Tills bring them in any order, days apart, and new ones are made
 * meanwhile: so the record is worked out anew each time, from all of them in the order in which they were first made.
 */
export interface RecordStory {
  /** The record before the first of them came. */
  base?: FieldMap;
  steps: StoryStep[];
  /** What was stored last time. */
  last?: FieldMap;
}

/** The story with whatever has been written to the record since. Of a counted field, the difference is what counts. */
export function upToDate(
  story: RecordStory | undefined,
  record: FieldMap | undefined,
  now: string,
  counted?: string,
): RecordStory {
  if (!story) return { base: record, steps: [], last: record };
  const { last } = story;
  if (sameValue(last, record)) return story;
  if (!record) return withStep({ ...story, last: record }, { at: now, role: 'later', kind: 'delete', fields: {} });
  const fields = changedFields(last ?? {}, record) ?? {};
  if (counted && counted in fields)
    fields[counted] = increment(withoutNoise(toNumber(record[counted]) - toNumber(last?.[counted])));
  return withStep({ ...story, last: record }, { at: stampOn(record), role: 'later', kind: 'merge', fields });
}

/** A copy knows of all that was written with its stamp. */
export function withStep(story: RecordStory, step: StoryStep): RecordStory {
  const place = story.steps.findLastIndex(
    other => other.at < step.at || (other.at === step.at && (isCopy(step) || !isCopy(other))),
  );
  return { ...story, steps: story.steps.toSpliced(place + 1, 0, step) };
}

export function recordOf({ base, steps }: RecordStory): FieldMap | undefined {
  const isBegun = base || steps.some(({ role }) => role === 'making' || role === 'copy');
  const standIn = isBegun ? undefined : steps.findLast(({ role }) => role === 'stand-in');
  let record = base;
  for (const step of steps) {
    const counts = step.role === 'stand-in' ? step === standIn : step.role !== 'change' || record;
    if (counts) record = applyWrite(record, step);
  }
  return record;
}

/** Whether the record was written to on this server after that stamp, by somebody who knew nothing of what was lost. */
export const isOvertaken = ({ base, steps }: RecordStory, at: string): boolean =>
  stampOn(base) > at || steps.some(step => step.role === 'later' && step.at > at);

export const stampOn = (record: FieldMap | undefined): string => String(record?.['$syncedAt'] ?? '');

const isCopy = ({ role }: StoryStep) => role === 'copy' || role === 'stand-in';
