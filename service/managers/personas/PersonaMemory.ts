import type { ModelMessage } from 'ai';
import type { Material } from '#contract/ai/hands.ts';
import type { PersonaAnswer, PersonaMessage } from '#contract/rooms/personas.ts';
import { lastTurns, type Turn, tokensIn } from '../../ai/assistant/Memory.ts';
import type { Service } from '../../Service.ts';
import { type Database, type Tables, userColumn } from '../../store/Database.ts';

const ofPersona = `
  projectid TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
  cid TEXT NOT NULL,
  isShared INTEGER NOT NULL,
  author ${userColumn}`;

export const personaTables: Tables = {
  personas: `
    CREATE TABLE personaTurns (
      seq INTEGER PRIMARY KEY AUTOINCREMENT,
      ${ofPersona},
      id TEXT NOT NULL,
      question TEXT NOT NULL,
      answer TEXT,
      material TEXT,
      UNIQUE (projectid, id)
    );
    CREATE INDEX turnsOfPersona ON personaTurns (projectid, cid, isShared, seq);
    CREATE TABLE personaNotes (${ofPersona}, summary TEXT NOT NULL, facts TEXT NOT NULL, seq INTEGER NOT NULL);
    CREATE INDEX notesOfPersona ON personaNotes (projectid, cid);`,
  'nobody keeps a memory of who was deleted from the sidebar': `
    CREATE TRIGGER memoryOfDeletedPersona AFTER INSERT ON roomEdits
    WHEN new.document = '' AND new.edit ->> '$.cmd' = 'sidebarConceptBuilder' AND new.edit ->> '$.op' = 'delete' BEGIN
      DELETE FROM personaTurns WHERE projectid = new.projectid AND cid = new.edit ->> '$.record.cid';
      DELETE FROM personaNotes WHERE projectid = new.projectid AND cid = new.edit ->> '$.record.cid';
    END;`,
  'pictures that were sent to a persona': 'ALTER TABLE personaTurns ADD COLUMN picture BLOB;',
};

/** How many turns of a history are sent at a time. */
const pageSize = 20;

interface Row {
  readonly seq: number;
  readonly id: string;
  readonly question: string;
  /** Nothing while there is none, and after a cancel. */
  readonly answer: string | null;
  readonly author: string;
  readonly firstName: string;
  readonly lastName: string;
}

/** What a persona has noted of all that was said up to a turn. */
export interface Notes {
  readonly summary: string;
  readonly facts: readonly string[];
  readonly seq: number;
}

/** What was said with one persona: by everybody, or by one user alone. */
export class PersonaMemory {
  private readonly database: Database;
  private readonly where: string;
  private readonly place: readonly (string | number)[];

  constructor(
    { database }: Service,
    readonly projectId: string,
    readonly cid: string,
    readonly username: string,
    readonly isShared: boolean,
  ) {
    this.database = database;
    this.where = `projectid = ? AND cid = ? AND isShared = ?${isShared ? '' : ' AND author = ?'}`;
    this.place = [projectId, cid, Number(isShared), ...(isShared ? [] : [username])];
  }

  /** The latest turns, or those before one that the reader has. */
  page(before = Number.MAX_SAFE_INTEGER): { readonly messages: readonly PersonaMessage[]; readonly hasOlder: boolean } {
    const rows = this.rows('seq < ? ORDER BY seq DESC LIMIT ?', before, pageSize + 1);
    return { messages: rows.slice(0, pageSize).reverse().flatMap(messagesOf), hasOlder: rows.length > pageSize };
  }

  turn(id: string): readonly PersonaMessage[] {
    return this.rows('id = ?', id).flatMap(messagesOf);
  }

  /** The question under whose answer this stands. */
  questionOf({ turn }: Pick<PersonaMessage, 'turn'>): string {
    return this.rows('seq = ?', turn)[0]?.id ?? '';
  }

  /** The last answer that still offers something to make. */
  get proposing(): PersonaMessage | undefined {
    const answers = this.rows('answer LIKE \'%"proposal"%\' ORDER BY seq DESC LIMIT 5').flatMap(messagesOf);
    return answers.find(({ proposal }) => proposal && !proposal.taken);
  }

  /** False for an id that is known already. */
  ask(id: string, question: string): boolean {
    if (this.database.get('SELECT 1 FROM personaTurns WHERE projectid = ? AND id = ?', this.projectId, id)) return false;
    this.database.run(
      'INSERT INTO personaTurns (projectid, cid, isShared, author, id, question) VALUES (?, ?, ?, ?, ?, ?)',
      this.projectId,
      this.cid,
      Number(this.isShared),
      this.username,
      id,
      question,
    );
    return true;
  }

  /** Nothing is answered that was forgotten meanwhile. */
  answer(id: string, answer: PersonaAnswer): void {
    this.database.run(`UPDATE personaTurns SET answer = ? WHERE ${this.where} AND id = ?`, JSON.stringify(answer), ...this.place, id);
  }

  /** What a proposal is made from, which no window has to know before it is taken. */
  keepMaterial(id: string, material: Material): void {
    this.database.run(`UPDATE personaTurns SET material = ? WHERE ${this.where} AND id = ?`, JSON.stringify(material), ...this.place, id);
  }

  /** What the user has sent along with their words, small enough for a model. */
  keepPicture(id: string, picture: Uint8Array): void {
    this.database.run(`UPDATE personaTurns SET picture = ? WHERE ${this.where} AND id = ?`, picture, ...this.place, id);
  }

  private pictureOf(turn: number): Uint8Array | undefined {
    return this.database.get<{ picture: Uint8Array | null }>('SELECT picture FROM personaTurns WHERE seq = ?', turn)?.picture ?? undefined;
  }

  materialOf(turn: number): Material {
    const row = this.database.get<{ material: string | null }>('SELECT material FROM personaTurns WHERE seq = ?', turn);
    return JSON.parse(row?.material ?? '{}');
  }

  forget(): void {
    this.database.transaction(() => {
      for (const table of ['personaTurns', 'personaNotes']) this.database.run(`DELETE FROM ${table} WHERE ${this.where}`, ...this.place);
    });
  }

  get notes(): Notes {
    const row = this.database.get<{ summary: string; facts: string; seq: number }>(
      `SELECT summary, facts, seq FROM personaNotes WHERE ${this.where}`,
      ...this.place,
    );
    return row ? { ...row, facts: JSON.parse(row.facts) } : { summary: '', facts: [], seq: 0 };
  }

  note({ summary, facts, seq }: Notes): void {
    this.database.transaction(() => {
      if (this.rows('seq = ?', seq).length === 0) return;
      this.database.run(`DELETE FROM personaNotes WHERE ${this.where}`, ...this.place);
      this.database.run(
        'INSERT INTO personaNotes (projectid, cid, isShared, author, summary, facts, seq) VALUES (?, ?, ?, ?, ?, ?, ?)',
        this.projectId,
        this.cid,
        Number(this.isShared),
        this.username,
        summary,
        JSON.stringify(facts),
        seq,
      );
    });
  }

  /** The turns since then that have an answer, as a model reads them. */
  since(seq: number): readonly { readonly seq: number; readonly said: readonly [ModelMessage, ModelMessage] }[] {
    return this.rows('seq > ? AND answer IS NOT NULL ORDER BY seq', seq).flatMap((row) => {
      const [question, answer] = messagesOf(row);
      if (!question || !answer?.content || answer.isProblem) return [];
      const content = this.isShared ? `${question.user_name}: ${question.content}` : question.content;
      return {
        seq: row.seq,
        said: [
          { role: 'user', content },
          { role: 'assistant', content: answer.content },
        ] as const,
      };
    });
  }

  /** The last turns that fit into so many tokens, behind what is noted of those before. Their pictures come along where they `areSeen`. */
  recall(tokens: number, areSeen = true): ModelMessage[] {
    const { summary, facts, seq } = this.notes;
    const noted = memoryLines(summary, facts);
    const remembered: ModelMessage[] = noted
      ? [
          { role: 'user', content: `What you have noted of what was said before:\n${noted}` },
          { role: 'assistant', content: 'I remember.' },
        ]
      : [];
    return [...remembered, ...lastTurns(this.turnsFrom(seq, areSeen), tokens - tokensIn(noted))];
  }

  /** From the last one. Each picture is only read when there is room for it. */
  private *turnsFrom(seq: number, areSeen: boolean): Generator<Turn> {
    for (const turn of this.since(seq).toReversed()) yield { said: turn.said, picture: areSeen ? this.pictureOf(turn.seq) : undefined };
  }

  private rows(condition: string, ...values: (string | number)[]): Row[] {
    return this.database.all<Row>(
      `SELECT seq, id, question, answer, author, firstName, lastName FROM personaTurns JOIN users ON username = author
        WHERE ${this.where} AND ${condition}`,
      ...this.place,
      ...values,
    );
  }
}

export const memoryLines = (summary: string, facts: readonly string[]): string =>
  [summary, ...facts.map((fact) => `- ${fact}`)].filter(Boolean).join('\n');

function messagesOf({ seq, id, question, answer, author, firstName, lastName }: Row): PersonaMessage[] {
  const asked = { turn: seq, id, role: 'user', content: question, userid: author, user_name: `${firstName} ${lastName}`.trim() } as const;
  return answer === null ? [asked] : [asked, { ...(JSON.parse(answer) as PersonaAnswer), turn: seq, role: 'assistant' }];
}
