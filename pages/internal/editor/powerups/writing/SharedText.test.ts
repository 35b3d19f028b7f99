import { expect, test } from 'vitest';
import { caretSigns } from '#common/utils/merge-words.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { valueAfterCrossing } from '#editor/model/sharing/merge.ts';
import { canvasAtHand } from '#editor/testing/canvas-at-hand.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import type { QZ_Markdown2_ID } from '../markdown/QZ_Markdown2_ID.ts';
import { SharedText, type WritingSurface, withoutSigns } from './SharedText.ts';

/** The plainest of all editors. */
class Paper implements WritingSurface {
  readonly isComposing = false;
  private caret = 0;

  constructor(private text: string) {}

  read(hasSigns = false): string {
    return hasSigns ? this.text.slice(0, this.caret) + caretSigns + this.text.slice(this.caret) : this.text;
  }

  follow(text: string): void {
    const place = text.indexOf(caretSigns);
    const before = this.text;
    this.text = withoutSigns(text);
    let same = 0;
    while (same < before.length && before[same] === this.text[same]) same++;
    // If the text has no signs for it, the caret stays with the letters around it, as in any editor.
    if (place >= 0) this.caret = place;
    else if (this.caret > same) this.caret = Math.max(same, this.caret + this.text.length - before.length);
  }

  type(letters: string): void {
    this.text = this.text.slice(0, this.caret) + letters + this.text.slice(this.caret);
    this.caret += letters.length;
  }

  goToEndOf(row: number): void {
    this.caret = this.text
      .split('\n')
      .slice(0, row + 1)
      .join('\n').length;
  }
}

type Edit = Extract<Change, { type: 'propSingle' }>;

/** The edits of all windows, in the order of the service. */
type Room = { readonly writer: Writer; readonly edit: Edit }[];

const copy = (edit: Edit): Edit => JSON.parse(JSON.stringify(edit));

/** Somebody who writes word after word, in a window that hears of the others late. */
class Writer {
  readonly typed: string[] = [];
  readonly paper: Paper;
  readonly shared: SharedText;
  isAway = false;
  private rest = '';
  private readonly own: Edit[] = [];
  private sent = 0;
  private heard = 0;

  constructor(
    readonly component: QZ_Markdown2_ID,
    private readonly room: Room,
  ) {
    this.paper = new Paper(component.source);
    this.shared = new SharedText(component, this.paper);
  }

  /** Some letters of a word, or of the next one. */
  write(most: number): void {
    if (!this.rest) this.typed.push(`${this.component.cid}${this.typed.length}x`);
    this.rest ||= ` ${this.typed.at(-1)}`;
    this.paper.type(this.rest.slice(0, most));
    this.rest = this.rest.slice(most);
    this.shared.note();
  }

  goToEndOf(row: number): void {
    if (!this.rest) this.paper.goToEndOf(row);
  }

  share(edit: Edit): void {
    this.own.push(edit);
  }

  send(): void {
    const edit = this.own[this.sent];
    if (this.isAway || !edit) return;
    this.room.push({ writer: this, edit: copy(edit) });
    this.sent++;
  }

  hear(): void {
    const { component, own, room } = this;
    const next = this.isAway ? undefined : room[this.heard];
    if (!next) return;
    this.heard++;
    if (next.writer !== this)
      component.e2xml.setProperty('markdowntext', valueAfterCrossing(component, copy(next.edit), own, component.source));
    else if (own.shift()) this.sent--;
  }

  /** Nothing is on its way any more. */
  get isDone(): boolean {
    return this.own.length === 0 && this.heard === this.room.length;
  }

  finish(): void {
    this.isAway = false;
    if (this.rest) this.write(this.rest.length);
    this.shared.close();
  }
}

test('two who write in one text at random, each far behind the other, keep all their words', async () => {
  const { add } = await canvasAtHand();
  const components = [
    await add<QZ_Markdown2_ID>('QZ_Markdown2_ID', { cid: 'ada', eid: 'ada' }),
    await add<QZ_Markdown2_ID>('QZ_Markdown2_ID', { cid: 'grace', eid: 'grace' }),
  ];
  let writers: Writer[] = [];
  const changeSync = (change: Change) => {
    if (change.type === 'propSingle' && change.propName === 'markdowntext')
      writers.find(({ component }) => component.cid === change.cid)?.share(change);
  };
  Object.assign(qz_main.rtc as object, { changeSync });
  const first = Number(import.meta.env.VITE_SEED) || 1;
  for (let seed = first; seed < first + 100; seed++) {
    const { next, pick } = randomNumbers(seed * 7919);
    const room: Room = [];
    for (const component of components) component.e2xml.setProperty('markdowntext', '# Plan\n\nFirst row\n\nLast row');
    writers = components.map((component) => new Writer(component, room));
    const acts: ((writer: Writer) => void)[] = [
      (writer) => writer.write(1 + next(9)),
      (writer) => writer.write(1 + next(9)),
      (writer) => writer.goToEndOf(next(6)),
      (writer) => writer.shared.store(),
      (writer) => writer.shared.follow(),
      (writer) => writer.send(),
      (writer) => writer.hear(),
      (writer) => writer.hear(),
      (writer) => {
        writer.isAway = next(3) === 0;
      },
    ];
    for (let time = 0; time < 300; time++) pick(acts)(pick(writers));
    for (const writer of writers) writer.finish();
    while (!writers.every(({ isDone }) => isDone)) {
      for (const writer of writers) {
        writer.send();
        writer.hear();
      }
    }
    const [text = '', other] = components.map(({ source }) => source);
    const missing = writers.flatMap(({ typed }) => typed.filter((word) => !text.includes(word)));
    expect(missing, `seed ${seed}: ${text}`).toEqual([]);
    expect(other, `seed ${seed}`).toBe(text);
  }
});
