/*
 * Keeps two things derived from the stored documents: the key rows of each view, and a searchable
 * line for each document whose collection has search fields. On construction both are compared
 * with the versions in the code, and what differs is filled again from the documents. From then on
 * `changed` keeps them current from a document's state before and after a write. `query` answers
 * from the key rows; `find` uses the lines where they cover the asked fields and reads the
 * documents otherwise. Stored bodies go into the answers as text, without being parsed and written
 * again.
 */
import type { Database } from 'better-sqlite3';
import type { StoredDocument, TextSearch, ViewOptions } from '../../contracts/database';
import { DatabaseError } from './database-error';
import { afterAll, bound, collectionOf, rangeOf } from './keys';
import { searchFields, searchLine, SEARCH_VERSION, searchWords, views, type View } from './views';

const SEARCH = 'search';

/** The views and the search lines: written with each document, made anew when their code has changed. */
export class Lists {
  /**
   * View name to the number its rows carry in `view_rows`; read from the `lists` table by `renew`.
   */
  private readonly numbers = new Map<string, number>();
  private readonly numbered: [number, View][];
  private readonly addRow;
  private readonly dropRow;
  private readonly putLine;
  private readonly dropLine;

  constructor(
    private readonly db: Database,
    private readonly table: Record<string, View> = views,
  ) {
    this.addRow = db.prepare('INSERT OR IGNORE INTO view_rows (view, key, doc) VALUES (?, ?, ?)');
    this.dropRow = db.prepare('DELETE FROM view_rows WHERE view = ? AND key = ? AND doc = ?');
    this.putLine = db.prepare('INSERT OR REPLACE INTO search_lines (id, line) VALUES (?, ?)');
    this.dropLine = db.prepare('DELETE FROM search_lines WHERE id = ?');
    // Comes after the statements above, because refilling runs `addRow` and `putLine`, and before
    // `numbered`, which needs the numbers it reads. In one transaction a failure halfway also
    // takes back the new versions, so the next start does the work again.
    db.transaction(() => this.renew()).immediate();
    this.numbered = Object.entries(table).map(([name, view]) => [this.numbers.get(name)!, view]);
  }

  /** To be called in the transaction that writes the document. */
  changed(seq: number, before: StoredDocument | undefined, after: StoredDocument | undefined): void {
    for (const [number, view] of this.numbered) this.changeRows(number, view, seq, before, after);
    this.changeLine(before, after);
  }

  query(name: string, options: ViewOptions): string {
    const view = this.table[name];
    if (!view) throw new DatabaseError(404, `There is no view "${name}".`);
    const { from, to, descending } = rangeOf(options);
    const { keys, contains = [], limit = -1, skip = 0 } = options;
    // Given `keys` replace the range. They travel as one JSON text, so the statement has one
    // parameter however many there are, and a key named twice finds its rows once. Words of
    // `contains` are sought with `instr`, which knows no wildcards. Only placeholders enter the
    // SQL, never the words.
    const where = [
      'r.view = @view',
      keys ? 'r.key IN (SELECT value FROM json_each(@keys))' : 'r.key BETWEEN @from AND @to',
      ...contains.map((_, place) => `instr(r.key, @word${place}) > 0`),
    ].join(' AND ');
    const order = descending ? 'DESC' : 'ASC';
    const values = {
      ...{ view: this.numbers.get(name), limit, skip },
      ...Object.fromEntries(contains.map((word, place) => [`word${place}`, word])),
      ...(keys ? { keys: JSON.stringify(keys) } : { from, to }),
    };
    // The size of `group_level` makes no difference: anything but 0 groups by the whole key.
    if (options.reduce || options.group) {
      const isGrouped = options.group || options.group_level;
      return this.count(where, isGrouped ? `GROUP BY r.key ORDER BY r.key ${order}` : '', values);
    }
    const rows = this.db
      .prepare(
        `SELECT r.key, d.id, d.body FROM view_rows r JOIN documents d ON d.seq = r.doc
         WHERE ${where} ORDER BY r.key ${order}, r.doc ${order} LIMIT @limit OFFSET @skip`,
      )
      .raw()
      .all(values) as [string, string, string][];
    const texts = rows.map(([key, id, body]) => {
      const head = `{"id":${JSON.stringify(id)},"key":${JSON.stringify(key)}`;
      return options.include_docs ? `${head},"doc":${body}}` : `${head},"value":${valueOf(view, body)}}`;
    });
    return `{"rows":[${texts.join(',')}]}`;
  }

  /** The bodies, in id order, of the documents in whose fields every word of the text is found. */
  find(search: TextSearch): string[] {
    const words = searchWords(search.text);
    const from = search.collection === undefined ? bound(search.startkey ?? '') : `${search.collection}:`;
    const to = search.collection === undefined ? bound(search.endkey ?? '\uffff') : afterAll(`${search.collection}:`);
    const known = searchFields[search.collection ?? collectionOf(from)] ?? [];
    const fields = [...new Set(search.fields)];
    // The lines can narrow the search if they hold all the asked fields. Without the length test
    // an empty list of fields would pass `every`.
    const lined = fields.length > 0 && fields.every(field => known.includes(field));
    // If the line's fields are exactly the asked ones, a hit in the line is a hit. With known
    // fields a and b and only a asked, the line may match because of b, so the body is tested
    // again below.
    const exact = lined && known.every(field => fields.includes(field));
    const skip = search.skip ?? 0;
    const limit = search.limit ?? Infinity;

    const tests = lined ? words.map(() => 'AND instr(s.line, ?) > 0').join(' ') : '';
    const source = lined
      ? 'search_lines s JOIN documents d ON d.id = s.id'
      : 'documents s JOIN documents d USING (seq)';
    // SQL may skip and limit only where its hits are final; otherwise it would count documents
    // that the test below still turns down. -1 means no limit to SQLite.
    const bodies = this.db
      .prepare(`SELECT d.body FROM ${source} WHERE s.id BETWEEN ? AND ? ${tests} ORDER BY s.id LIMIT ? OFFSET ?`)
      .pluck()
      .iterate(from, to, ...(lined ? words : []), exact && limit < Infinity ? limit : -1, exact ? skip : 0);
    const found: string[] = [];
    let passed = 0;
    for (const body of bodies as IterableIterator<string>) {
      if (found.length >= limit) break;
      if (!exact) {
        const line = searchLine(JSON.parse(body) as StoredDocument, fields);
        // `passed` counts matching documents alone, since the right side of the "or" runs only
        // after a match. With a skip of 2 the first two matches see 0 and 1 and are passed over;
        // the third sees 2 and is kept.
        if (!words.every(word => line.includes(word)) || passed++ < skip) continue;
      }
      found.push(body);
    }
    return found;
  }

  /**
   * Without a group SQLite answers one row even if nothing matches, with a count of 0; the filter
   * turns that into an empty list.
   */
  private count(where: string, group: string, values: object): string {
    const key = group ? 'r.key' : 'NULL';
    const rows = this.db
      .prepare(
        `SELECT ${key} AS key, COUNT(*) AS value FROM view_rows r WHERE ${where} ${group} LIMIT @limit OFFSET @skip`,
      )
      .all(values) as { key: string | null; value: number }[];
    return JSON.stringify({ rows: rows.filter(({ value }) => value > 0) });
  }

  /**
   * Touches only the keys that differ: going from a, b to b, c drops the row of a, adds that of c
   * and leaves b alone. A missing `before` or `after` counts as no keys.
   */
  private changeRows(number: number, view: View, seq: number, before?: StoredDocument, after?: StoredDocument): void {
    const old = before ? view.keys(before) : [];
    const now = after ? view.keys(after) : [];
    for (const key of old) if (!now.includes(key)) this.dropRow.run(number, key, seq);
    for (const key of now) if (!old.includes(key)) this.addRow.run(number, key, seq);
  }

  private changeLine(before: StoredDocument | undefined, after: StoredDocument | undefined): void {
    // At least one of the two states must be given; a removed document is known by its former one.
    const id = (after ?? before)!._id;
    const fields = searchFields[collectionOf(id)];
    if (!fields) return;
    if (!after) {
      this.dropLine.run(id);
      return;
    }
    const line = searchLine(after, fields);
    if (!before || line !== searchLine(before, fields)) this.putLine.run(id, line);
  }

  private renew(): void {
    // What the database was last filled with, to be compared with the views and versions in the
    // code.
    const stored = new Map(
      (this.db.prepare('SELECT name, number, version FROM lists').raw().all() as [string, number, number][]).map(
        ([name, number, version]) => [name, { number, version }],
      ),
    );
    const wanted = Object.entries(this.table).map(([name, view]) => [name, view.version] as const);
    const stale = [...wanted, [SEARCH, SEARCH_VERSION] as const].filter(
      ([name, version]) => stored.get(name)?.version !== version,
    );
    const dropRows = this.db.prepare('DELETE FROM view_rows WHERE view = ?');
    // A view that the code no longer has loses its rows and its entry. The search has an entry
    // here too but is no view, hence the exception.
    for (const [name, { number }] of stored)
      if (name !== SEARCH && !(name in this.table)) {
        dropRows.run(number);
        this.db.prepare('DELETE FROM lists WHERE name = ?').run(name);
      }
    const setVersion = this.db.prepare(
      'INSERT INTO lists (name, version) VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET version = excluded.version',
    );
    // The upsert leaves the number of a known view as it is, so its old rows can be dropped by the
    // stored number. The numbers are read back only after this loop, when new views have theirs as
    // well.
    for (const [name, version] of stale) {
      setVersion.run(name, version);
      if (name === SEARCH) this.db.exec('DELETE FROM search_lines');
      else if (stored.has(name)) dropRows.run(stored.get(name)!.number);
    }
    for (const [name, number] of this.db.prepare('SELECT name, number FROM lists').raw().all() as [string, number][])
      this.numbers.set(name, number);
    if (stale.length) this.fill(stale.map(([name]) => name));
  }

  private fill(names: string[]): void {
    // Goes page by page with `all`, not with an open iterator: better-sqlite3 refuses writes on a
    // connection while one is running, and each document here leads to writes.
    const page = this.db.prepare('SELECT seq, body FROM documents WHERE seq > ? ORDER BY seq LIMIT 1000').raw();
    let last = 0;
    for (;;) {
      const rows = page.all(last) as [number, string][];
      if (!rows.length) return;
      for (const [seq, body] of rows) {
        const doc = JSON.parse(body) as StoredDocument;
        for (const name of names)
          if (name === SEARCH) this.changeLine(undefined, doc);
          else this.changeRows(this.numbers.get(name)!, this.table[name]!, seq, undefined, doc);
        last = seq;
      }
    }
  }
}

/**
 * Answers JSON text. The body is parsed only for a view that computes its value with a function.
 */
function valueOf(view: View, body: string): string {
  if (!view.value) return 'null';
  return view.value === 'document' ? body : JSON.stringify(view.value(JSON.parse(body) as StoredDocument));
}
