import type { CutEdit } from '#contract/managers/QZ_FeedbackManager.ts';
import type { Edit, EditCommand, EditFields } from '#contract/rooms/edits.ts';
import { actOf } from '../model/sharing/merge.ts';
import { type Brought, broughtBy } from './brought.ts';
import { subjectsOf, writesOf } from './writes.ts';

export type NewEdit = { [Command in EditCommand]: { cmd: Command } & EditFields[Command] }[EditCommand];

interface OwnEdit {
  readonly edit: Edit;
  /** What it writes, by name; known once others have written too. */
  writes?: ReadonlySet<string>;
  isSent: boolean;
  /** The service does not take it. It counts as long as the page shows it. */
  isRefused?: boolean;
}

/** How much of what the service has numbered is remembered: somebody who is away may not know of it. */
const mostRemembered = 2000;

/**
 * The edits of this window that the service has not acknowledged yet, in their order. They are rebased on what arrives from others: whatever
 * comes is older, so it writes no value that one of these writes.
 */
export class OwnEdits {
  private waiting: OwnEdit[] = [];
  private count = 0;
  private readonly lastNumbers = new Map<string, number>();
  /** The newest of each document that the service has. */
  private readonly confirmed = new Map<string, number>();
  /** What they have brought, once they are numbered; the newest last. */
  private readonly brought: (Brought & { readonly document: string; readonly seq: number })[] = [];

  constructor(readonly writer: string) {}

  /** `seen` is the last edit of others that this window shows. */
  add(edit: NewEdit, document: string, seen?: number): void {
    const signed = { ...edit, document, writer: this.writer, number: this.takeNumber(document), seen } as Edit;
    this.waiting.push({ edit: signed, isSent: false });
  }

  /**
   * What an earlier window has left behind keeps its signature: sending an edit again is idempotent. Of the user's former address, by which
   * the service knows them no more, only the window's part stays.
   */
  resume(edits: readonly Edit[]): void {
    const name = this.writer.slice(0, this.writer.lastIndexOf('/') + 1);
    const signed = ({ writer }: Edit) => (writer.startsWith(name) ? writer : name + writer.slice(writer.lastIndexOf('/') + 1));
    this.waiting.push(...edits.map((edit) => ({ edit: { ...edit, writer: signed(edit) }, isSent: false })));
  }

  /** Whether an edit that the service has numbered is one of these. */
  has({ writer }: Pick<Edit, 'writer'>): boolean {
    return writer === this.writer || this.waiting.some(({ edit }) => edit.writer === writer);
  }

  /** The next edit of a document, named without the user. */
  next(document: string): CutEdit {
    return { document, window: this.writer.slice(this.writer.lastIndexOf('/') + 1), number: this.count + 1 };
  }

  /** A number for something that has changed the document without an edit. */
  takeNumber(document: string): number {
    this.count++;
    this.lastNumbers.set(document, this.count);
    return this.count;
  }

  of(document: string): Edit[] {
    return this.waiting.flatMap(({ edit }) => (edit.document === document ? edit : []));
  }

  get all(): Edit[] {
    return this.waiting.map(({ edit }) => edit);
  }

  get hasActs(): boolean {
    return this.waiting.some(({ edit }) => edit.cmd === 'changesync' && actOf(edit.changeobj));
  }

  /** The last edit of others that was known when the first of these was made. */
  get seen(): number {
    return this.waiting.reduce((first, { edit }) => Math.min(first, edit.seen ?? first), Number.POSITIVE_INFINITY);
  }

  /** All that these change, with the last edit of others that was known then: components after their page, and whole pages that go. */
  get changed(): ReadonlyMap<string, number> {
    const all = new Map<string, number>();
    for (const { edit } of this.waiting) {
      const { document, seen = Number.POSITIVE_INFINITY } = edit;
      if (edit.cmd === 'delPage') all.set(edit.eid, seen);
      if (edit.cmd === 'changesync') for (const id of subjectsOf(edit.changeobj)) all.set(`${document} ${id}`, seen);
    }
    return all;
  }

  get size(): number {
    return this.waiting.length;
  }

  /** The newest edit of a document, whether or not it still waits. */
  lastNumber(document: string): number {
    return this.lastNumbers.get(document) ?? 0;
  }

  /** The service acknowledges all up to this one: it has them, or a text that holds them. Answers those that still waited. */
  confirm({ document, writer, number }: Pick<Edit, 'document' | 'writer' | 'number'>): Edit[] {
    if (writer === this.writer) this.confirmed.set(document, Math.max(number, this.confirmed.get(document) ?? 0));
    const isMeant = ({ edit, isRefused }: OwnEdit) => !isRefused && edit.writer === writer && edit.number <= number;
    // Each writer's stand in their order. A large step is answered edit by edit, so this does not go through all of them.
    const later = this.waiting.findIndex(({ edit }) => edit.writer === writer && edit.number > number);
    return this.remove(document, isMeant, later === -1 ? undefined : later);
  }

  /** The service has numbered these. */
  remember(edits: readonly Edit[], seq: number): void {
    for (const edit of edits) for (const each of broughtBy(edit)) this.brought.push({ ...each, document: edit.document, seq });
    if (this.brought.length > mostRemembered) this.brought.splice(0, this.brought.length - mostRemembered);
  }

  /** What this window has brought to a page, by component, and somebody did not know who had seen all edits up to `seen`. */
  broughtTo(document: string, seen = Number.POSITIVE_INFINITY): ReadonlyMap<string, readonly string[]> {
    const first = this.brought.findLastIndex(({ seq }) => seq <= seen) + 1;
    const unseen = this.brought.slice(first).filter((each) => each.document === document);
    const all = new Map<string, string[]>();
    for (const { cid, words } of [...unseen, ...this.of(document).flatMap(broughtBy)]) all.set(cid, [...(all.get(cid) ?? []), ...words]);
    return all;
  }

  /** The service does not take this one, though it may take later ones before it is withdrawn. */
  refuse(refused: Edit): void {
    for (const own of this.waiting) if (own.edit.writer === refused.writer && own.edit.number === refused.number) own.isRefused = true;
  }

  /** The service does not take these: what is saved of the document from now on is without them. */
  withdraw(document: string, isMeant: (edit: Edit) => boolean): Edit[] {
    const gone = this.remove(document, ({ edit }) => isMeant(edit));
    const last = this.of(document).findLast(({ writer }) => writer === this.writer);
    if (gone.length > 0) this.lastNumbers.set(document, last?.number ?? this.confirmed.get(document) ?? 0);
    return gone;
  }

  /** Takes edits out of the first ones, up to `end`, and answers them. */
  private remove(document: string, isMeant: (own: OwnEdit) => boolean, end = this.waiting.length): Edit[] {
    const isGone = (own: OwnEdit) => own.edit.document === document && isMeant(own);
    const first = this.waiting.splice(0, end);
    const kept = first.filter((own) => !isGone(own));
    if (kept.length > 0) this.waiting = [...kept, ...this.waiting];
    return first.flatMap((own) => (isGone(own) ? own.edit : []));
  }

  /** The next edits to send, so many that no more than `most` are on their way. */
  takeUnsent(most: number): Edit[] {
    const end = Math.min(most, this.waiting.length);
    let start = end;
    // The edits that are on their way come first. A large step asks with each of its edits, so this does not go through all of them.
    while (start > 0 && this.waiting[start - 1]?.isSent === false) start--;
    // Records with thousands of moves go one at a time: the window draws in between.
    const [, second] = this.waiting.slice(0, end).filter(hasManyMoves);
    const next = this.waiting.slice(start, second ? Math.max(start, this.waiting.indexOf(second)) : end);
    for (const own of next) own.isSent = true;
    return next.map(({ edit }) => edit);
  }

  /** Sends all edits again after an outage: nobody knows what has arrived. */
  sendAgain(): void {
    for (const own of this.waiting) own.isSent = false;
  }

  /** Whether an edit from others, which is older, would write what this window has written since. */
  overwrites(document: string, name: string): boolean {
    return this.waiting.some((own) => {
      if (own.edit.document !== document) return false;
      own.writes ??= writesOf(own.edit);
      return own.writes.has(name);
    });
  }
}

const hasManyMoves = ({ edit }: OwnEdit) => edit.cmd === 'changesync' && edit.changeobj.type === 'moveComponents';
