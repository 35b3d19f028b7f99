/*
 * Tests how `SharedText` joins the words of two people in one text, with plain, code and rich
 * editors as the surface. Two components play the same component in two windows. What a `Writer`
 * stores comes back through `changeSync` into its own list, goes from there into the shared
 * `Room`, and is heard by both writers in the order of that list. The tests decide when letters
 * are typed, stored, sent and heard, so edits can cross in a repeatable way. Other tests set the
 * stored property directly, as if a change had arrived.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { caretSigns } from '#common/utils/word-hunks.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { valueAfterCrossing } from '#editor/model/sharing/merge.ts';
import { canvasAtHand } from '#editor/testing/canvas-at-hand.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { RichView } from '../document/RichView.ts';
import { SharedText, type WritingSurface, type WrittenComponent, withoutSigns } from './SharedText.ts';
import { SourceEditor } from './SourceEditor.ts';

/** The time passes as the tests say. */
let now = 0;
// Only the reading of the clock is replaced. `setTimeout` still runs in real time, so raising
// `now` fires no timer. Nothing sets `now` back between tests; it just grows.
beforeEach(() => void vi.spyOn(performance, 'now').mockImplementation(() => now));
afterEach(() => void vi.restoreAllMocks());

/** Long enough for a word to be done. */
const pause = 1000;

/** The plainest of all editors. */
class Paper implements WritingSurface {
  readonly isComposing = false;

  constructor(
    private text: string,
    private caret = 0,
  ) {}

  read(hasSigns = false): string {
    // Nothing is ever selected here, so the signs stand together at the caret. `caret` itself
    // counts in the text without signs.
    return hasSigns ? this.text.slice(0, this.caret) + caretSigns + this.text.slice(this.caret) : this.text;
  }

  follow(text: string): void {
    const place = text.indexOf(caretSigns);
    const before = this.text;
    this.text = withoutSigns(text);
    let same = 0;
    // Counts the letters that both texts begin with. A caret within them stays; one behind them
    // moves by the change in length. From "Plan" with the caret at 4 to "Our Plan", nothing is the
    // same at the start, so it goes to 4 + 8 - 4 = 8.
    while (same < before.length && before[same] === this.text[same]) same++;
    // If the text has no signs for it, the caret stays with the letters around it, as in any editor.
    if (place >= 0) this.caret = place;
    else if (this.caret > same) this.caret = Math.max(same, this.caret + this.text.length - before.length);
  }

  type(letters: string): void {
    this.text = this.text.slice(0, this.caret) + letters + this.text.slice(this.caret);
    this.caret += letters.length;
  }

  erase(): void {
    this.caret--;
    this.text = this.text.slice(0, this.caret) + this.text.slice(this.caret + 1);
  }

  goToEndOf(row: number): void {
    // The length of the first `row + 1` lines with the breaks between them; blank lines count as
    // rows. In "# Plan\n\nFirst row", row 0 ends at 6 and row 2 at 17. A row past the last gives
    // the end of the text.
    this.caret = this.text
      .split('\n')
      .slice(0, row + 1)
      .join('\n').length;
  }
}

type Edit = Extract<Change, { type: 'propSingle' }>;

/** The edits of all windows, in the order of the service. */
type Room = { readonly writer: Writer; readonly edit: Edit }[];

/**
 * A round trip through JSON, so that the windows share no object, just as if the edit had gone
 * over a wire.
 */
const copy = (edit: Edit): Edit => JSON.parse(JSON.stringify(edit));

interface Desk extends WritingSurface {
  type(letters: string): void;
}

interface DeskWithRows extends Desk {
  goToEndOf(row: number): void;
}

/** Somebody who writes in a window that hears of the others late. */
class Writer {
  readonly shared: SharedText;
  isAway = false;
  /**
   * Own edits that have not yet come back from the room, oldest first. The first `sent` of them
   * are already in the room; `heard` is the place in the room up to which this window has
   * listened.
   */
  private readonly own: Edit[] = [];
  private sent = 0;
  private heard = 0;

  constructor(
    readonly component: WrittenComponent,
    private readonly room: Room,
    private readonly desk: Desk,
  ) {
    this.shared = new SharedText(component, desk);
  }

  type(letters: string): void {
    for (const letter of letters) {
      this.desk.type(letter);
      // Noted after every letter, as an editor reports it, so that the text beside a foreign word
      // is parted while it is being typed.
      this.shared.note();
    }
  }

  share(edit: Edit): void {
    this.own.push(edit);
  }

  send(): void {
    // The edit stays in `own` after it is sent, since edits of others that come before it in the
    // room still have to be carried across it.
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
    const [name] = component.mergedTexts;
    // An edit of the other is adjusted to the own ones that are still under way. An own edit has
    // already taken effect here, so hearing it only removes it from the list. With three own edits
    // of which two are sent, this leaves two with one sent, and `own[sent]` is still the third.
    if (next.writer !== this)
      component.e2xml.setProperty(name, valueAfterCrossing(component, copy(next.edit), own, Reflect.get(component, name)));
    else if (own.shift()) this.sent--;
  }

  /** Nothing is on its way any more. */
  get isDone(): boolean {
    return this.own.length === 0 && this.heard === this.room.length;
  }

  finish(): void {
    this.isAway = false;
    this.shared.close();
  }
}

/** Writes word after word, each unlike any other. */
class WordWriter extends Writer {
  readonly typed: string[] = [];
  private rest = '';

  constructor(
    component: WrittenComponent,
    room: Room,
    /** What each word ends in. */
    private readonly ending: string,
    private readonly rows: DeskWithRows,
  ) {
    super(component, room, rows);
  }

  /** Some letters of a word, or of the next one. */
  write(most: number): void {
    // Begins a new word only when the last one is finished. The first of "ada" with the ending "x"
    // is "ada0x", typed with a space before it. The number makes each word unique, so a lost one
    // can be named.
    if (!this.rest) this.typed.push(`${this.component.cid}${this.typed.length}${this.ending}`);
    this.rest ||= ` ${this.typed.at(-1)}`;
    this.type(this.rest.slice(0, most));
    this.rest = this.rest.slice(most);
  }

  goToEndOf(row: number): void {
    // In the middle of a word the caret stays, or its two halves would end up in different rows
    // and count as lost.
    if (!this.rest) this.rows.goToEndOf(row);
  }

  override finish(): void {
    if (this.rest) this.write(this.rest.length);
    super.finish();
  }
}

/** The same component in the windows of two. */
async function twoWindows(kind: string) {
  const { add } = await canvasAtHand();
  const open = (cid: string) => add<WrittenComponent>(kind, { cid, eid: cid });
  const components = [await open('ada'), await open('grace')] as const;
  let writers: readonly Writer[] = [];
  // Passes on only the merged text property, and only for writers who have joined. Until `join` is
  // called, or after `join([])`, changes go nowhere, which lets a test set up the source without
  // sending it.
  const changeSync = (change: Change) => {
    const writer = writers.find(({ component }) => 'cid' in change && component.cid === change.cid);
    if (change.type === 'propSingle' && change.propName === writer?.component.mergedTexts[0]) writer.share(change);
  };
  Object.assign(qz_main.rtc as object, { changeSync });
  return {
    components,
    join: (all: readonly Writer[]) => (writers = all),
    /** Until nothing is on its way any more. */
    exchange() {
      // Ends only if nobody is away: a writer who is away neither sends nor hears, so the loop
      // would never stop.
      while (!writers.every(({ isDone }) => isDone)) {
        for (const writer of writers) {
          writer.send();
          writer.hear();
        }
      }
    },
  };
}

class RichPaper extends RichView implements DeskWithRows {
  constructor(source: string) {
    super(
      source,
      () => [],
      { noteWritten() {}, noteSelection() {}, takeFiles() {} },
      async () => {},
    );
  }

  goToEndOf(row: number): void {
    const ends: number[] = [];
    this.editor.state.doc.descendants((node, place) => {
      // The content of a block starts one position behind the block itself, so "First row" at 0
      // ends at 10. A row past the last falls back to the last end.
      if (node.isTextblock) ends.push(place + 1 + node.content.size);
    });
    this.editor.commands.setTextSelection(ends[row] ?? (ends.at(-1) as number));
  }
}

function openRichText(source: string): RichPaper {
  const paper = new RichPaper(source);
  paper.placeCaret();
  return paper;
}

const openCode = (source: string): SourceEditor => {
  const editor = new SourceEditor(source, 'Code', {}, { noteWritten() {}, noteSelection() {}, takeFiles() {} });
  editor.placeCaret();
  return editor;
};

test.each<[string, string, string, (source: string) => Desk]>([
  ['markdown', 'QZ_Markdown2_ID', 'Plan ', (source) => new Paper(source, source.length)],
  ['rich text', 'QZ_Document_ID', '[{"insert":"Plan \\n"}]', openRichText],
])('two who begin a word at the same place of a %s keep both whole', async (_form, kind, text, open) => {
  const { components, join, exchange } = await twoWindows(kind);
  for (const component of components) component.source = text;
  const room: Room = [];
  const [ada, grace] = components.map((component) => new Writer(component, room, open(component.source))) as [Writer, Writer];
  join([ada, grace]);
  const write = (writer: Writer, letters: string) => {
    writer.type(letters);
    // With the pause over, the word counts as done, and `store` does not hold it back as one still
    // in hand.
    now += pause;
    writer.shared.store();
  };
  write(ada, 'a');
  exchange();
  // Her caret stands before the letter.
  grace.shared.follow();
  // No exchange until all three pieces are stored, so the edits of both cross on their way.
  write(grace, 'gr');
  write(grace, 'ace');
  write(ada, 'da');
  exchange();
  expect(components.map(({ source }) => source)).toEqual(Array(2).fill(text.replace('Plan ', 'Plan grace ada')));
});

test.each<[string, string, (words: string) => string, (source: string) => Desk]>([
  ['markdown', 'QZ_Markdown2_ID', (words) => words, (source) => new Paper(source, source.length)],
  ['code', 'QZ_CodeBlock_ID', (words) => words, openCode],
  ['rich text', 'QZ_Document_ID', (words) => JSON.stringify([{ insert: `${words}\n` }]), openRichText],
])('one space parts the words of two who write at the same place of %s', async (_form, kind, sourceOf, open) => {
  const {
    components: [component, other],
  } = await twoWindows(kind);
  // Nobody has joined, so no change leaves this window; `hear` carries over the words of the other
  // by hand.
  component.source = sourceOf('Plan ');
  const desk = open(component.source);
  const shared = new SharedText(component, desk);
  const type = (words: string) => {
    for (const letter of words) {
      desk.type(letter);
      shared.note();
    }
    now += pause;
    shared.store();
  };
  const hear = (theirs: string) => {
    // The second component serves to turn the source into the stored property, which may hold more
    // than the source.
    other.source = sourceOf(theirs);
    const [name] = component.mergedTexts;
    component.e2xml.setProperty(name, Reflect.get(other, name));
    shared.follow();
  };
  hear('Plan for spring');
  type('by Ada ');
  expect(component.source).toBe(sourceOf('Plan by Ada for spring'));
  // The other takes back what they have written, with the space before it.
  hear('Plan by Ada');
  // The space typed after "Ada" went away with the words of the other, yet the next word must not
  // be glued to "Ada".
  type('now');
  expect(component.source).toBe(sourceOf('Plan by Ada now'));
  shared.close();
});

test('two who write before the same word, letter by letter, leave it whole', async () => {
  const { components, join, exchange } = await twoWindows('QZ_Markdown2_ID');
  for (const component of components) component.source = 'to lose';
  const room: Room = [];
  const [ada, grace] = components.map((component) => new Writer(component, room, new Paper('to lose', 3))) as [Writer, Writer];
  join([ada, grace]);
  for (const [index, letter] of [...'gain '].entries()) {
    // Far less than `pause`, so the letters come as in steady typing and the word stays in hand.
    now += 100;
    ada.type(letter);
    grace.type('keep '[index] as string);
    for (const { shared } of [ada, grace]) shared.store();
    if (index % 2 === 1) exchange();
  }
  for (const writer of [ada, grace]) writer.finish();
  exchange();
  expect(components.map(({ source }) => source)).toEqual(Array(2).fill('to keep gain lose'));
});

test('whoever takes away the space before a word that somebody else has just begun does not glue their own to it', async () => {
  const {
    components: [component],
  } = await twoWindows('QZ_Markdown2_ID');
  component.source = 'Plan ';
  const paper = new Paper('Plan ', 5);
  const shared = new SharedText(component, paper);
  component.e2xml.setProperty('markdowntext', 'Plan ada');
  shared.follow();
  // The caret is still at 5, before "ada", so this takes the space away and the paper reads
  // "Planada" until `note` parts the words.
  paper.erase();
  shared.note();
  shared.close();
  expect(component.source).toBe('Plan ada');
});

test('an undo leaves the words that somebody else has written in the moment in which the own ones were stored', async () => {
  const {
    components: [component],
  } = await twoWindows('QZ_Markdown2_ID');
  component.source = 'Plan\n\nSteps';
  const paper = new Paper(component.source, 4);
  const shared = new SharedText(component, paper);
  paper.type(' ada');
  shared.note();
  shared.store();
  component.e2xml.setProperty('markdowntext', 'Plan ada\n\nSteps grace');
  paper.type(' more');
  // The property has changed since the last store, so closing first joins " grace" and only then
  // writes. One undo takes back " ada" and " more" together, since both stores of this visit share
  // one step.
  shared.close();
  expect(component.source).toBe('Plan ada more\n\nSteps grace');
  QZ_ChangeManager.execUndo();
  expect(component.source).toBe('Plan\n\nSteps grace');
});

test('no words of others come in while the browser inserts a letter, which would leave the caret elsewhere', async () => {
  const {
    components: [component],
  } = await twoWindows('QZ_Markdown2_ID');
  component.source = 'Plan';
  const paper = new Paper(component.source, 4);
  const shared = new SharedText(component, paper);
  paper.type(' ');
  shared.note();
  component.e2xml.setProperty('markdowntext', 'Our Plan');
  // Listeners run before this call returns, so the next line sees whatever they did to the paper.
  // The joining itself comes in later tasks, hence the polling.
  dispatchEvent(new InputEvent('beforeinput'));
  expect(paper.read()).toBe('Plan ');
  await expect.poll(() => component.source).toBe('Our Plan ');
  shared.close();
});

/** Of scripts whose letters have signs of their own, too. */
const endings = ['x', 'e\u0301', 'दी', 'תּ', 'م'];

const rows = '# Plan\n\nFirst row\n\nLast row\n\n';
const richRows = JSON.stringify([
  { insert: 'Plan' },
  { insert: '\n', attributes: { header: '{"id":"plan","num":"1"}' } },
  { insert: 'First row\nLast row\n' },
]);

// The long text adds 27 × 1200 = 32,400 letters and so passes the 30,000 from which `joinAhead`
// does its work; in the short texts it returns false.
test.each<[string, number, string, string, (source: string) => DeskWithRows]>([
  ['a', 100, 'QZ_Markdown2_ID', rows, (source) => new Paper(source)],
  ['a long', 2, 'QZ_Markdown2_ID', rows + 'Words that nobody changes. '.repeat(1200), (source) => new Paper(source)],
  ['a rich', 40, 'QZ_Document_ID', richRows, openRichText],
])('two who write in %s text at random, each far behind the other, keep all their words', async (_sort, times, kind, source, open) => {
  const { components, join, exchange } = await twoWindows(kind);
  // A failure names its seed; setting VITE_SEED to that number starts there. Missing, zero or no
  // number means 1.
  const first = Number(import.meta.env.VITE_SEED) || 1;
  for (let seed = first; seed < first + times; seed++) {
    const { next, pick } = randomNumbers(seed * 7919);
    const room: Room = [];
    // Takes the writers of the last round out, so that resetting the sources is not shared as an
    // edit of theirs.
    join([]);
    for (const component of components) component.source = source;
    const writers = components.map((component) => new WordWriter(component, room, pick(endings), open(source)));
    join(writers);
    const acts: ((writer: WordWriter) => void)[] = [
      (writer) => writer.write(1 + next(9)),
      (writer) => writer.write(1 + next(9)),
      (writer) => writer.goToEndOf(next(6)),
      (writer) => writer.shared.store(),
      (writer) => writer.shared.follow(),
      (writer) => writer.shared.joinAhead(),
      (writer) => writer.send(),
      (writer) => writer.hear(),
      (writer) => writer.hear(),
      (writer) => {
        writer.isAway = next(3) === 0;
      },
    ];
    for (let time = 0; time < 300; time++) {
      now += next(3) * next(300);
      pick(acts)(pick(writers));
    }
    // Finishing brings everybody back, completes the word begun and stores it. It must come before
    // the exchange, which would otherwise wait forever for one who is away.
    for (const writer of writers) writer.finish();
    exchange();
    const [text = '', other] = components.map(({ source }) => source);
    // The rich source is JSON, where a line break stands as a backslash and an n, so the split
    // covers that too. Words are compared whole: two glued together count as missing.
    const missing = writers.flatMap(({ typed }) => typed.filter((word) => !text.split(/[\s#"]|\\n/).includes(word)));
    expect(missing, `seed ${seed}: ${text.slice(0, 1000)}`).toEqual([]);
    expect(other, `seed ${seed}`).toBe(text);
  }
});
