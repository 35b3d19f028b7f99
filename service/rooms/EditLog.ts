import type { CutEdit } from '#contract/managers/QZ_FeedbackManager.ts';
import type { Edit, NumberedEdit, SavedPosition, Unsaved } from '#contract/rooms/edits.ts';
import { longestAbsence } from '#contract/rooms/room.ts';
import { publicAddress } from '../base/origins.ts';
import { Later } from '../Refusal.ts';
import type { Database, Tables } from '../store/Database.ts';

/** How many edits stay after they are saved, for windows that come back from an outage. */
const keptEdits = 2000;
/** In bytes: what these take at most, as a window fetches the whole pages instead. */
const mostKept = 2 ** 25;
/** In bytes: what may be done to one document before somebody saves it, as whoever opens it gets all that at once. */
const mostUnsaved = 2 ** 27;
/** In bytes: an edit of this size, and each hundredth, has all that is unsaved counted. */
const large = 2 ** 16;

/** The edits of all projects, numbered in the order in which they came, until the saved texts hold them. */
export class EditLog {
  constructor(private readonly database: Database) {}

  /** The data goes by this name until it goes back to an earlier state, or is mended. */
  get dataName(): string {
    return this.database.get<{ name: string }>('SELECT name FROM dataName')?.name ?? '';
  }

  /** The newest edit of a project. */
  last(projectId: string): number {
    return this.database.get<{ seq: number }>('SELECT seq FROM rooms WHERE projectid = ?', projectId)?.seq ?? 0;
  }

  /** Whether a window has changed any page, be it by an edit or by a saved text. */
  hasPagesOf(projectId: string, writer: string): boolean {
    const sql = "SELECT 1 FROM roomWriters WHERE projectid = ? AND writer = ? AND document <> ''";
    return this.database.get(sql, projectId, writer) !== undefined;
  }

  /** Whether an edit has come from a window, whoever writes there. */
  hasOfWindow(projectId: string, { document, window, number }: CutEdit): boolean {
    const sql = "SELECT 1 FROM roomWriters WHERE projectid = ? AND document = ? AND writer GLOB '*/' || ? AND number >= ?";
    return this.database.get(sql, projectId, document, window, number) !== undefined;
  }

  /** Nothing for an edit that came before, or that a saved text already held. `admit` is told the size of any other. */
  append(projectId: string, edit: Edit, admit: (size: number) => void = () => {}): NumberedEdit | undefined {
    const { document, writer, number } = edit;
    const text = JSON.stringify(edit);
    return this.database.transaction(() => {
      if (number <= this.#numberOf(projectId, document, writer)) return undefined;
      admit(text.length);
      const { seq } = this.database.get<{ seq: number }>(
        'INSERT INTO rooms (projectid, seq) VALUES (?, 1) ON CONFLICT DO UPDATE SET seq = seq + 1 RETURNING seq',
        projectId,
      ) as { seq: number };
      this.database.run(
        'INSERT INTO roomWriters (projectid, document, writer, number) VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET number = excluded.number',
        projectId,
        document,
        writer,
        number,
      );
      this.database.run(
        'INSERT INTO roomEdits (projectid, seq, document, writer, number, edit) VALUES (?, ?, ?, ?, ?, ?)',
        projectId,
        seq,
        document,
        writer,
        number,
        text,
      );
      if (publicAddress && (text.length > large || seq % 100 === 0) && this.unsavedSize(projectId, document) - text.length > mostUnsaved)
        throw new Later('Very much has been done here since it was saved. Your changes are kept in this window until then.');
      return { ...edit, seq };
    });
  }

  /** Nothing when some of them are gone. */
  after(projectId: string, seq: number): NumberedEdit[] | undefined {
    const room = this.database.get<{ seq: number; removed: number }>('SELECT seq, removed FROM rooms WHERE projectid = ?', projectId);
    if (!room) return seq === 0 ? [] : undefined;
    if (seq < room.removed || seq > room.seq || room.seq - seq > keptEdits) return undefined;
    if (this.#sizeOf('projectid = ? AND seq > ?', projectId, seq) > mostKept) return undefined;
    return this.#read('projectid = ? AND seq > ?', projectId, seq);
  }

  unsaved(projectId: string, document: string): Unsaved {
    return {
      seq: this.last(projectId),
      edits: this.#read('projectid = ? AND document = ? AND seq > ?', projectId, document, this.#savedOf(projectId, document)),
    };
  }

  /** In bytes: what belongs to a saved text to be up to date. */
  unsavedSize(projectId: string, document: string): number {
    return this.#sizeOf('projectid = ? AND document = ? AND seq > ?', projectId, document, this.#savedOf(projectId, document));
  }

  /**
   * Stores a text with `write`, unless a newer one is there. False when it lacks what others have done: then its writer has to take it
   * anew. A text without a position replaces whatever the others have done. `isAlone` says whether nobody else would miss what the
   * service has not heard of. The answered edit tells everybody else to fetch the text. One that replaces a page need not wait for others to
   * pause: what they have done since its position is done again to it.
   */
  save(
    projectId: string,
    document: string,
    position: SavedPosition | undefined,
    isAlone: boolean,
    write: () => void,
  ): NumberedEdit | boolean {
    return this.database.transaction(() => {
      const { seq, writer, number, replaces } = position ?? this.#positionOfStranger(projectId);
      const last = this.last(projectId);
      // No window has seen an edit that never came; noted as saved, it would make every later text look old.
      if (seq > last) return false;
      // The data has gone back to an earlier state, of which this window has yet to hear.
      if (last - seq > longestAbsence) return false;
      const later = this.database.all<Pick<NumberedEdit, 'seq' | 'writer' | 'number'> & { isReplaced: number }>(
        `SELECT seq, writer, number, edit GLOB '{"cmd":"replaced"*' AS isReplaced FROM roomEdits
         WHERE projectid = ? AND document = ? AND seq > ? ORDER BY seq`,
        projectId,
        document,
        seq,
      );
      const own = later.filter((edit) => edit.writer === writer && edit.number <= number);
      const holdsUnheard = number > this.#numberOf(projectId, document, writer);
      const savedBefore = this.#savedOf(projectId, document);
      // What others have done and saved may be gone from the log.
      const isBehind = seq < savedBefore && seq < this.#removedOf(projectId);
      const isReplaced = later.some((edit) => edit.isReplaced && edit.writer !== writer);
      const isBeneath = replaces && !isReplaced && own.length === 0 && later.length > 0;
      const lacksSome = later.length > own.length ? own.length > 0 || (holdsUnheard && !isBeneath) : own.length > 0 && isBehind;
      if (lacksSome || (holdsUnheard && !isAlone && !replaces)) return false;
      // Another text has taken the place of the one that this window has, which only has to hear of that.
      if (isReplaced) return true;
      const saved = own.at(-1)?.seq ?? seq;
      if (saved < savedBefore) {
        // Only what the service has heard of can be in the newer text.
        if (!holdsUnheard) return true;
        if (isBehind) return false;
      }
      write();
      const replaced = holdsUnheard && this.append(projectId, { cmd: 'replaced', document, writer, number });
      this.#noteSaved(projectId, document, replaced && !isBeneath ? replaced.seq : saved);
      return replaced || true;
    });
  }

  /** A copy of a project begins with what no saved text of it holds yet. */
  copy(from: string, to: string): void {
    this.database.run('INSERT INTO rooms (projectid, seq, removed) SELECT ?, seq, seq FROM rooms WHERE projectid = ?', to, from);
    this.database.run(
      'INSERT INTO savedDocuments (projectid, document, seq) SELECT ?, document, seq FROM savedDocuments WHERE projectid = ?',
      to,
      from,
    );
    this.database.run(
      `INSERT INTO roomEdits (projectid, seq, document, writer, number, edit)
       SELECT ?, seq, document, writer, number, edit FROM roomEdits AS one WHERE projectid = ? AND seq > coalesce(
         (SELECT seq FROM savedDocuments WHERE projectid = one.projectid AND document = one.document), 0
       )`,
      to,
      from,
    );
  }

  #positionOfStranger(projectId: string): SavedPosition {
    return { seq: this.last(projectId), writer: crypto.randomUUID(), number: 1, replaces: true };
  }

  #noteSaved(projectId: string, document: string, seq: number): void {
    const last = this.last(projectId);
    if (last === 0) return;
    this.database.run(
      'INSERT INTO savedDocuments (projectid, document, seq) VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET seq = excluded.seq',
      projectId,
      document,
      seq,
    );
    const tooMuch = this.database.get<{ seq: number }>(
      `SELECT seq FROM (
         SELECT seq, sum(octet_length(edit)) OVER (ORDER BY seq DESC) AS size FROM roomEdits WHERE projectid = ? AND document = ? AND seq <= ?
       ) WHERE size > ? ORDER BY seq DESC LIMIT 1`,
      projectId,
      document,
      seq,
      mostKept,
    );
    const removed = Math.max(Math.min(seq, last - keptEdits), tooMuch?.seq ?? 0);
    const count = this.database.run(
      'DELETE FROM roomEdits WHERE projectid = ? AND document = ? AND seq <= ?',
      projectId,
      document,
      removed,
    );
    if (count > 0) this.database.run('UPDATE rooms SET removed = max(removed, ?) WHERE projectid = ?', removed, projectId);
  }

  #removedOf(projectId: string): number {
    return this.database.get<{ removed: number }>('SELECT removed FROM rooms WHERE projectid = ?', projectId)?.removed ?? 0;
  }

  #savedOf(projectId: string, document: string): number {
    const saved = this.database.get<{ seq: number }>(
      'SELECT seq FROM savedDocuments WHERE projectid = ? AND document = ?',
      projectId,
      document,
    );
    return saved?.seq ?? 0;
  }

  #numberOf(projectId: string, document: string, writer: string): number {
    const known = this.database.get<{ number: number }>(
      'SELECT number FROM roomWriters WHERE projectid = ? AND document = ? AND writer = ?',
      projectId,
      document,
      writer,
    );
    return known?.number ?? 0;
  }

  #sizeOf(condition: string, ...values: unknown[]): number {
    const sql = `SELECT coalesce(sum(octet_length(edit)), 0) AS size FROM roomEdits WHERE ${condition}`;
    return this.database.get<{ size: number }>(sql, ...values)?.size ?? 0;
  }

  #read(condition: string, ...values: unknown[]): NumberedEdit[] {
    const rows = this.database.all<{ seq: number; edit: string }>(
      `SELECT seq, edit FROM roomEdits WHERE ${condition} ORDER BY seq`,
      ...values,
    );
    return rows.map(({ seq, edit }) => ({ ...JSON.parse(edit), seq }));
  }
}

export const editTables: Tables = {
  edits: `
    CREATE TABLE rooms (
      projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
      seq INTEGER NOT NULL,
      -- Edits up to this one may have been removed.
      removed INTEGER NOT NULL DEFAULT 0
    );
    CREATE TABLE roomEdits (
      projectid TEXT NOT NULL REFERENCES rooms (projectid) ON DELETE CASCADE,
      seq INTEGER NOT NULL,
      document TEXT NOT NULL,
      writer TEXT NOT NULL,
      number INTEGER NOT NULL,
      edit TEXT NOT NULL,
      PRIMARY KEY (projectid, seq)
    );
    CREATE INDEX editsOfDocument ON roomEdits (projectid, document, seq);
    -- How many of its edits the service has of each window.
    CREATE TABLE roomWriters (
      projectid TEXT NOT NULL REFERENCES rooms (projectid) ON DELETE CASCADE,
      document TEXT NOT NULL,
      writer TEXT NOT NULL,
      number INTEGER NOT NULL,
      PRIMARY KEY (projectid, document, writer)
    ) WITHOUT ROWID;
    -- The edits that a saved text holds.
    CREATE TABLE savedDocuments (
      projectid TEXT NOT NULL REFERENCES rooms (projectid) ON DELETE CASCADE,
      document TEXT NOT NULL,
      seq INTEGER NOT NULL,
      PRIMARY KEY (projectid, document)
    ) WITHOUT ROWID;`,
  'edits that were taken unchecked are mended': `
    UPDATE roomEdits SET edit = json_object('cmd', 'changesync', 'document', document, 'writer', writer, 'number', number)
      WHERE NOT json_valid(edit);
    UPDATE savedDocuments AS saved SET seq = (
      SELECT coalesce(max(seq), 0) FROM roomEdits WHERE projectid = saved.projectid AND document = saved.document AND edit ->> 'cmd' = 'replaced'
    ) WHERE seq > (SELECT seq FROM rooms WHERE projectid = saved.projectid);`,
  'the data has a name': `
    CREATE TABLE dataName (name TEXT NOT NULL);
    INSERT INTO dataName (name) VALUES (hex(randomblob(8)));`,
};

/**
 * Repairs the log after damage or the way back to an earlier state: every window takes its pages anew, and no number is given twice. The time
 * leads further ahead than `longestAbsence`, also from the same copy again a second later.
 */
export const editRepairs = [
  'INSERT OR IGNORE INTO rooms (projectid, seq) SELECT id, 0 FROM projects',
  `UPDATE rooms SET seq = max(
    1000000 * unixepoch(),
    1000000 + seq,
    1000000 + (SELECT coalesce(max(seq), 0) FROM roomEdits WHERE projectid = rooms.projectid),
    1000000 + (SELECT coalesce(max(seq), 0) FROM savedDocuments WHERE projectid = rooms.projectid)
  )`,
  'UPDATE rooms SET removed = seq',
  'UPDATE dataName SET name = hex(randomblob(8))',
];

/** Whether an edit of a long text was kept as its patch alone. Windows of older versions pass it over. */
export const isWithoutWhole = (edit: Edit): boolean =>
  edit.cmd === 'changesync' &&
  edit.changeobj.type === 'propSingle' &&
  edit.changeobj.patchSuffices === true &&
  edit.changeobj.propValue === undefined;
