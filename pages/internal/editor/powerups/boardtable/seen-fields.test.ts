/*
 * Plays several windows that edit one table at random and checks that all end with the same text,
 * in which no value is hidden by the type of its field. Each Peer applies its own edits at once
 * and keeps them waiting; send puts them in a shared log, and receive takes the log in its order.
 * The log stands for the service, and its order decides for everybody.
 */
import { afterEach, expect, test } from 'vitest';
import { tellLocale } from '#contract/locale.ts';
import { fieldValueIn, type TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { boardTableChanges, readBoardTable, tableFromGrid } from '#contract/powerups/boardtable.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { mergeProperty, valueAfter, valueAfterCrossing, withPatch } from '#editor/model/sharing/merge.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { QZ_BoardTable_ID } from './QZ_BoardTable_ID.ts';

type Edit = Change<'propSingle'>;

const people = [{ id: 'ada@x.org', name: 'Ada Byron' }];
const types: readonly TableFieldType[] = ['text', 'number', 'select', 'multi', 'date', 'checkbox', 'person', 'url', 'stickies', 'media'];
const texts = [
  '',
  '7',
  '1.234,5',
  '1.250',
  'Late',
  'late; Early',
  '2027-03-04',
  '31.12.2026',
  'Ada',
  'https://x.org/a.png',
  'no',
  '12 kg',
  '$5',
];

afterEach(() => tellLocale(''));

/** A window whose own edits wait for the service, which has numbered `log`. Its user writes as in their own country. */
class Peer {
  private readonly table = Object.defineProperty(new QZ_BoardTable_ID(), 'people', { value: people });
  private readonly waiting: Edit[] = [];
  private readonly steps: (readonly [before: string, after: string])[] = [];
  /**
   * How many edits at the front of waiting are already in the log, so waiting[sent] is the next to
   * go out.
   */
  private sent = 0;
  private seen = 0;

  constructor(
    public text: string,
    private readonly log: { readonly by: Peer; readonly edit: Edit }[],
    private readonly locale: string,
  ) {}

  edit({ next, pick }: ReturnType<typeof randomNumbers>): void {
    // The locale is shared by all peers in this process, so each sets its own before it reads or
    // writes texts.
    tellLocale(this.locale);
    const step = next(6) === 0 ? this.steps.pop() : undefined;
    if (step) {
      // Goes back from the step's result to its start, but on the present text, which may hold
      // edits of others since then.
      this.store(mergeProperty(this.table, 'tableData', step[1], step[0], this.text, true), true);
      return;
    }
    const table = readBoardTable(JSON.parse(this.text));
    const cell = { rowId: pick(table.rows).id, fieldId: pick(table.cols).id, people };
    const change = pick([
      () => boardTableChanges.settext(table, { ...cell, text: pick(texts) }),
      () => boardTableChanges.convertfield(table, { ...cell, type: pick(types) }),
      () => boardTableChanges.choose(table, { ...cell, label: pick(texts) }),
      () => boardTableChanges.addnote(table, { ...cell, note: { t: 'Ask' } }),
      () => boardTableChanges.paste(table, { ...cell, grid: [[pick(texts), pick(texts)], [pick(texts)]] }),
      () => boardTableChanges.duplicaterow(table, cell),
      () => table.rows.length > 2 && boardTableChanges.deleterow(table, cell),
      () => boardTableChanges.sort(table, { ...cell, dir: 1 }),
    ]);
    change();
    this.store(JSON.stringify(table));
  }

  private store(after: string, isUndo = false): void {
    if (after === this.text) return;
    const named = { type: 'propSingle', cid: 't', eid: 't', propName: 'tableData', propValue: after } as const;
    // The patch is made against the text before the edit, so this must run before this.text is
    // replaced.
    this.waiting.push(withPatch({ ...named, ...(isUndo && { action: 'undo' }) } as Edit, this.text, this.table) as Edit);
    // An undo is not kept as a step, so it is never undone itself.
    if (!isUndo) this.steps.push([this.text, after]);
    this.text = after;
  }

  send(): boolean {
    const edit = this.waiting[this.sent];
    // The edit stays in waiting until it comes back through the log. The clone keeps the windows
    // from sharing one object.
    if (edit) this.log.push({ by: this, edit: structuredClone(edit) });
    if (edit) this.sent++;
    return edit !== undefined;
  }

  receive(): boolean {
    const next = this.log[this.seen];
    if (!next) return false;
    this.seen++;
    tellLocale(this.locale);
    // An own edit is in the text already. It is the first of waiting, as the log keeps the order
    // of sending: with three waiting and two sent, two and one remain.
    if (next.by === this) {
      this.waiting.shift();
      this.sent--;
    } else this.text = String(valueAfterCrossing(this.table, structuredClone(next.edit), this.waiting, this.text));
    return true;
  }
}

test('while fields are converted and written in at once, all windows come to the same, in which each value shows', () => {
  for (let seed = 1; seed <= 150; seed++) {
    const random = randomNumbers(seed);
    const { pick } = random;
    const line = () => [pick(texts), pick(texts), pick(texts)];
    const first = JSON.stringify(tableFromGrid([['A', 'B', 'C'], line(), line(), line()]));
    const log: { readonly by: Peer; readonly edit: Edit }[] = [];
    const peers = ['en-US', 'de-DE', 'ar-EG'].map((locale) => new Peer(first, log, locale));
    for (let time = 0; time < 60; time++) {
      const peer = pick(peers);
      pick([() => peer.edit(random), () => peer.receive(), () => peer.send()])();
    }
    // All edits must be in the log before anybody reads it to the end, or a peer could stop too
    // early.
    for (const peer of peers) while (peer.send());
    for (const peer of peers) while (peer.receive());
    // Somebody who comes late replays the whole log from the first text, with no edits waiting and
    // without the list of people, and must still reach the same text.
    const late = log.reduce<unknown>((text, { edit }) => valueAfter(new QZ_BoardTable_ID(), structuredClone(edit), text), first);
    expect(new Set([...peers.map(({ text }) => text), late]).size, `${seed}`).toBe(1);
    const { cols, rows } = readBoardTable(JSON.parse(String(late)));
    // A cell counts as hidden if fieldValueIn gives anything but the stored value itself.
    const hidden = rows.flatMap((row) => cols.filter((field) => fieldValueIn(row, field) !== row.cells[field.id]));
    expect(hidden, `${seed}`).toEqual([]);
  }
});
