import { ROUTES, isFinalRefusal } from '../../contracts/cloud-api';
import {
  MARK_HEADER,
  SERVER_BEHIND,
  stampOf,
  type Confirmed,
  type LostAnswer,
  type ResendAnswer,
  type ResendRequest,
  type Rollback,
} from '../../contracts/history';
import { BEGINNING, type HistoryState, type KeptHistory } from '../database';
import type { Access } from './access';
import { REST_PATIENCE } from './rest-calls';
import { CloudError } from './server-client';

const MARKS_AT_ONCE = 1000;
const ENTRIES_AT_ONCE = 100;

/**
 * One attempt to give a server that was put back from an older copy what this till holds: first its own deeds that the
 * server has lost, then the records that it has of other tills. It may break off anywhere and be made again.
 */
export class Resending {
  /** The latest mark of the server as it is now: should it be put back once more meanwhile, the attempt ends. */
  private mark = '';

  constructor(
    private readonly access: Access,
    private readonly history: KeptHistory,
    /** The last mark that this till had heard. */
    private readonly lostMark: string,
  ) {}

  /** Answers the mark from which the till goes on. */
  async run(): Promise<string> {
    const { history } = this;
    const state = await history.state();
    const { lost, shared } = await this.compare();
    const { since, rollback } = await this.begin(shared, state);
    const note = () => history.change({ resending: { since, rollback } });
    await note();

    while (lost.length) {
      const kept = await history.entries(lost.slice(0, ENTRIES_AT_ONCE));
      const entries = kept.map(({ entry }) => entry);
      const refused = await this.send(entries.filter(entry => entry.kind === 'deed'));
      rollback.refused += refused.length;
      for (const entry of entries) if (entry.kind === 'call') rollback.refused += await this.call(entry);
      rollback.sales += entries.filter(entry => isSale(entry) && !refused.some(one => one === entry)).length;
      await history.confirmAgain(lost.splice(0, kept.length), this.mark);
      await note();
    }
    for (let place: number | undefined = 0; place !== undefined;) {
      // What is older than the copy and missing from it was removed.
      const held = await history.held(rollback.copiedAt, place);
      const isAllThereIs = rollback.isIncomplete;
      const records = held.records.map(one => ({ ...one, isAllThereIs }));
      if (records.length) rollback.refused += (await this.send(records)).length;
      place = held.place;
    }
    // Also with nothing to send: the server's stamps must go on behind those of this till's records.
    await this.send([]);
    await history.caughtUp(this.mark, since, joined(state.untold, rollback));
    return this.mark;
  }

  /** The places of the entries that the server has lost, and the last mark before them that it has. */
  private async compare(): Promise<{ lost: number[]; shared?: string }> {
    const lost: number[] = [];
    let shared: string | undefined;
    for (let after = 0; ;) {
      const kept = await this.history.marks(after, MARKS_AT_ONCE);
      if (!kept.length) return { lost, shared };
      const unknown = new Set((await this.ask(kept.map(({ mark }) => mark))).lost);
      for (const { place, mark } of kept) {
        if (unknown.has(mark)) lost.push(place);
        else if (!lost.length) shared = mark;
      }
      after = kept.at(-1)!.place;
    }
  }

  /** An attempt that broke off has confirmed entries anew: what it had found out before that still holds. */
  private async begin(shared: string | undefined, { forgotten, resending }: HistoryState) {
    const isIncomplete =
      resending?.rollback.isIncomplete || (!shared && !!forgotten && (await this.ask([forgotten])).lost.length > 0);
    const { lastBefore: copiedAt } = await this.ask([this.lostMark]);
    const since = shared ? stampOf(shared) : BEGINNING;
    return {
      since: resending && resending.since < since ? resending.since : since,
      rollback: { sales: 0, refused: 0, ...resending?.rollback, copiedAt, isIncomplete },
    };
  }

  private ask(marks: string[]): Promise<LostAnswer> {
    return this.post<LostAnswer>(ROUTES.lost, { marks });
  }

  /** Answers those that were refused. */
  private async send(entries: ResendRequest['entries']): Promise<ResendRequest['entries']> {
    const request: ResendRequest = { after: stampOf(this.lostMark), entries };
    try {
      const { refused } = await this.post<ResendAnswer>(ROUTES.resend, request);
      return entries.filter((_, place) => refused.includes(place));
    } catch (error) {
      if (!isRefusal(error) || !entries.length) throw error;
      if (entries.length === 1) return entries;
      // Too much for a proxy, or one of them is at fault.
      const half = entries.length >> 1;
      return [...(await this.send(entries.slice(0, half))), ...(await this.send(entries.slice(half)))];
    }
  }

  private async call({ path, body }: Extract<Confirmed, { kind: 'call' }>): Promise<number> {
    try {
      await this.post(ROUTES.api + path, body);
      return 0;
    } catch (error) {
      if (isRefusal(error) || (error instanceof CloudError && error.status === 500)) return 1;
      throw error;
    }
  }

  private async post<Answer>(route: string, body: unknown): Promise<Answer> {
    const answer = await this.access.send(route, { body, mark: this.mark, patience: REST_PATIENCE });
    this.mark = answer.header(MARK_HEADER) ?? this.mark;
    return answer.json<Answer>();
  }
}

const isRefusal = (error: unknown): boolean =>
  error instanceof CloudError && isFinalRefusal(error.status) && error.code !== SERVER_BEHIND;

const isSale = (entry: Confirmed): boolean =>
  entry.kind === 'deed' && entry.made.some(place => entry.writes[place]?.collection === 'receipts');

/** Put back again before anybody had read of the first time: its warnings still hold. */
const joined = (untold: Rollback | undefined, rollback: Rollback): Rollback => ({
  ...rollback,
  refused: Math.max(rollback.refused, untold?.refused ?? 0),
  isIncomplete: rollback.isIncomplete || !!untold?.isIncomplete,
});
