/*
 * Drives two browser windows that write into the same project at once and checks that no word gets
 * lost, doubled or torn. `start` saves a page with two notes, a markdown component and a rich text
 * document, then opens one window per writer, each behind a wire of its own that a test can cut
 * and mend. A `Writer` remembers what `write` typed, and `expectAllWords` ends the editing, waits
 * for quiet and compares both windows with each other and with those lists. Text that goes through
 * the bare keyboard or an input method is not remembered, so such tests look for it themselves.
 * Functions given to `evaluate` run in the page, where `hands` is the global object that window.ts
 * sets up.
 */
import type { BrowserContext, CDPSession, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { pageXML } from '../harness/open-project.ts';
import { Stage } from './Stage.ts';
import { Windows } from './Windows.ts';
import { Wire } from './Wire.ts';

/**
 * One stage serves all tests here, while the windows on it are started and ended by each test.
 */
const stage = await Stage.share();

/**
 * The id serves as `eid` and `cid` alike, so a test finds the note by the same letter in either
 * way. The text begins as "Plan:", which the checks of whole texts below count on.
 */
const note = (id: string, x: number) =>
  `<component type="QZ_Note2" eid="${id}" cid="${id}" x="${x}" y="40" w="240" h="200"><settings><property name="text" type="String">Plan:</property></settings></component>`;

const markdown =
  '<component type="QZ_Markdown2_ID" eid="m" cid="m" x="40" y="300" w="420" h="300"><settings><property name="markdowntext" type="String"># Plan\n\nFirst row\n\n- One\n- Two\n\nLast row</property></settings></component>';

/**
 * The rich text is JSON within JSON: the editor's content is a string inside the block, and the
 * header's attribute is a string once more. Heading, bullet and table are there so that the arrow
 * keys of `wander` cross more than plain rows.
 */
const written = `<component type="QZ_Document_ID" eid="d" cid="d" x="500" y="300" w="420" h="300"><settings><property name="doctext" type="String">${JSON.stringify(
  {
    blocks: [
      {
        quilljs_editor: JSON.stringify({
          ops: [
            { insert: 'Plan' },
            { insert: '\n', attributes: { header: '{"id":"plan","num":"1"}' } },
            { insert: 'First row\nOne' },
            { insert: '\n', attributes: { list: 'bullet' } },
            {
              insert: {
                qztable: { id: 't', rows: [{ id: 'r', cells: ['a', 'b'].map((id) => ({ id, ops: [{ insert: `In ${id}\n` }] })) }] },
              },
            },
            { insert: 'Last row\n' },
          ],
        }),
      },
    ],
  },
)}</property></settings></component>`;

/** The keys that lead from one word to the next. */
const ways = [['ArrowUp', 'End'], [], ['End', 'Enter'], ['ArrowDown', 'End'], ['ArrowUp', 'ArrowUp', 'End'], [], ['Control+End']];

/** Somebody who writes word after word into one note, each unlike any other, with the keys of the keyboard. */
class Writer {
  /**
   * Its length numbers the next word. As `takeBack` removes the last entry, the next word gets the
   * same number again: after ada0x and ada1x, taking one back and writing on gives ada1x anew.
   */
  private readonly typed: string[] = [];

  /**
   * `reopen` replaces the page but not the wire, so a new window reaches the service by the same
   * line and a test can go on cutting it.
   */
  constructor(
    readonly name: string,
    public page: Page,
    readonly wire: Wire,
    /** Opens the project in the same profile as before. */
    private readonly openAgain: (profile: BrowserContext) => Promise<Page>,
  ) {}

  /**
   * Opens the text editor by the application's own calls; what follows goes through real key
   * presses, which land wherever the focus is.
   */
  async begin(cid: string): Promise<void> {
    await this.page.evaluate((cid) => {
      const { editorController: editor } = hands.main;
      const component = editor.getComponentByCId(cid);
      // Without this, the keys would go to no text at all, and the test would fail much later with
      // words missing.
      if (!component) throw new Error(`There is no ${cid}`);
      editor.selectItems([component]);
      editor.editText();
    }, cid);
    // The first word has to follow what is there already, wherever the editor puts the caret on
    // opening.
    await this.page.keyboard.press('Control+End');
  }

  async write(count: number): Promise<void> {
    for (let time = 0; time < count; time++) {
      // The closing x makes a torn word recognisable: without it, a rest "ada1" of "ada12" would
      // pass for the whole second word.
      const word = `${this.name}${this.typed.length}x`;
      // The word is expected from before its first key, so one that an outage or a restart hits
      // halfway must still arrive whole.
      this.typed.push(word);
      // The leading space parts the word from whatever stands before the caret. The delay lets a
      // word such as " ada0x" take some 150 ms, long enough for edits of others to arrive within
      // it.
      await this.page.keyboard.type(` ${word}`, { delay: 25 });
    }
  }

  /** Takes the last word back; where others have written meanwhile, it is several steps. */
  async takeBack(): Promise<void> {
    const word = this.typed.pop() ?? '';
    // One undo for each character is the most it tries, so six for "ada12x". With nothing typed
    // the word is empty and no key is pressed.
    for (let steps = 0; steps < word.length; steps++) {
      const text = await this.page.evaluate(() => hands.main.editorController.textEditor?.written ?? '');
      // Stops as soon as no rest of the word is left, lest an undo take back earlier words too.
      // For "ada12x", the parts "ada12x", "ada1" and "ada" count as rests; "ada11x" does not, nor
      // does anything by another writer.
      if (!wordsOf(text).some((part) => part.startsWith(this.name) && word.startsWith(part))) return;
      await this.page.keyboard.press('Control+z');
    }
  }

  /** Opens a document in one of its views. */
  async beginDocument(view: 'written' | 'source' | 'rich'): Promise<void> {
    // The rich view belongs to the document `d`; the other two are views of the same markdown `m`,
    // so two writers can share one text in different views.
    await this.begin(view === 'rich' ? 'd' : 'm');
    await this.page.locator('.written-view').waitFor();
    if (view !== 'source') return;
    // The source view is reached from the written one, so that has to be there first. Waiting for
    // the new editor keeps the next keys from going to the old one.
    await this.page.getByRole('button', { name: 'Goto: Markdown edit' }).click();
    await this.page.locator('.cm-editor').waitFor();
  }

  /** Goes to other rows between the words, and begins new ones. */
  async wander(count: number, seed: number): Promise<void> {
    for (let time = 0; time < count; time++) {
      // The index depends on nothing but time and seed, so a run presses the same keys again. Seed
      // 1 gives 0, 2, 6, 5, 6, 2, 0: up a row, a new row, the end of the text, on in place, and so
      // forth. The ways that move at all finish at the end of a row or in a new one, so the caret
      // does not stop inside a word.
      for (const key of ways[(time * time + seed * time) % ways.length] ?? []) await this.page.keyboard.press(key);
      await this.write(1);
    }
  }

  /** Closes the window, unless it `crashes`, and comes back to the same note. */
  async reopen(cid: string, crashes = false): Promise<void> {
    // An orderly closing must find the window willing to close. A crash skips the question, as the
    // words may then lie only on this machine.
    if (!crashes) expect(await this.page.evaluate(() => hands.main.mayClose())).toBe(true);
    const before = this.page;
    await before.close();
    // The context outlives its page, and with it the storage of the profile, where the new window
    // finds what was put aside. `typed` lives on as well, so words from before the closing are
    // still expected.
    this.page = await this.openAgain(before.context());
    await this.begin(cid);
  }

  /** Whether the last word lies on this machine. */
  isPutAside(): Promise<boolean> {
    // Runs in the page, so it gets the word as an argument and can't reach `this`.
    const look = async (word: string) => JSON.stringify(await hands.main.editorController.drafts?.list())?.includes(word) ?? false;
    return this.page.evaluate(look, this.typed.at(-1) ?? '');
  }

  /** The words that a text lacks, or has only as a part of others. */
  missingIn(text: string): string[] {
    // Words are compared whole: "ada" and "1x" do not make up for "ada1x", and neither does
    // "ada1xgrace0x", where two have run together.
    const words = new Set(wordsOf(text));
    return this.typed.filter((word) => !words.has(word));
  }
}

/**
 * Letters and digits of any script make a word, and all else divides, including the markup of a
 * page's XML. A text without words gives an empty list, not null.
 */
const wordsOf = (text: string): string[] => text.match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * Both writers begin in note `a`; with `isOnOneNote` false, the second gets note `b` for herself.
 */
async function start(drawingType: string, isOnOneNote = true) {
  const windows = await Windows.start(stage, { drawingType });
  // Registered before anything else can fail, so that the windows are ended in any case.
  onTestFinished(() => windows.end());
  const { projects, project, user } = windows;
  // Saved before a window opens, so that both load the same components instead of getting them as
  // edits.
  await projects.savePage(user, {
    eid: 'first',
    name: 'First',
    projectid: project.id,
    data: pageXML([note('a', 40), note('b', 400), markdown, written]),
  });
  const grace = await windows.addMember('grace@example.com', 'Editor');
  const open = async (name: string, member: typeof user) => {
    // A wire for each writer lets one be cut off while the other stays connected.
    const wire = await Wire.to(Reflect.get(windows, 'service').url);
    onTestFinished(() => wire.close());
    const openIn = async (profile?: BrowserContext) => {
      const page = await stage.openWindow({ service: wire.url, user: JSON.stringify(member), seed: name, drawingType }, profile);
      await page.evaluate(({ id, company }) => hands.open(id, company), project);
      // Changes the list in place: closed windows leave it and the new one goes to its end. After
      // the first writer reopens, the order is therefore second, first, which is why the checks
      // must not depend on whose state comes first.
      windows.pages.splice(0, Number.POSITIVE_INFINITY, ...windows.pages.filter((each) => !each.isClosed()), page);
      return page;
    };
    return new Writer(name, await openIn(), wire, openIn);
  };
  const writers = [await open('ada', user), await open('grace', grace)] as const;
  // Both must know of each other before the first key, or the early words would be written as if
  // alone.
  for (const { page } of writers) await page.waitForFunction(() => hands.main.rtc?.sessionCount === 2);
  await writers[0].begin('a');
  await writers[1].begin(isOnOneNote ? 'a' : 'b');
  return { windows, writers };
}

async function expectAllWords(windows: Windows, writers: readonly Writer[]): Promise<void> {
  // Ends the editing in both windows before the wait, so that what this still sets off is waited
  // for as well.
  for (const { page } of writers) await page.evaluate(() => hands.main.editorController.stopEditingText());
  await windows.quiet();
  // The defaults turn a state that isn't there into an empty text, which then fails as missing
  // words rather than as an error of destructuring.
  const [[shown = ''] = [], [other = ''] = []] = await windows.states();
  // A word that is missing may only be torn.
  const textsOf = (page: string) => (page.match(/(?<=name="(?:text|markdowntext|doctext)" type="String">)[^<]+/g) ?? []).join('\n\n');
  // The texts come first because their difference is short to read; the whole page after them also
  // covers places and sizes.
  expect(textsOf(other)).toBe(textsOf(shown));
  expect(other).toBe(shown);
  // One window is enough here, since the other has just proved equal.
  for (const writer of writers) expect(writer.missingIn(shown), `words of ${writer.name} in ${textsOf(shown)}`).toEqual([]);
  // Words kept at the price of a question to the user do not count as success: no dialog may be
  // left open.
  const questions = await Promise.all(writers.map(({ page }) => page.locator('dialog[open]').allTextContents()));
  expect(questions.flat()).toEqual([]);
}

test.for(['wireframe', 'mindcove'])('two who write into one note of a %s keep all their words', async (drawingType) => {
  const { windows, writers } = await start(drawingType);
  await Promise.all(writers.map((writer) => writer.write(25)));
  await expectAllWords(windows, writers);
});

test('two who write at the same place of a note, take words back and type on at once leave all others whole', async () => {
  const { windows, writers } = await start('mindcove');
  // Until others write there as well, the browser takes back more than a word.
  await Promise.all(writers.map((writer) => writer.write(2)));
  // Each waits for the other's second word, numbered 1, so that both have text of the other in the
  // note before the first undo.
  for (const [index, { page }] of writers.entries())
    await page.locator('.editor-text', { hasText: `${writers[1 - index]?.name}1x` }).waitFor();
  const writeAndTakeBack = async (writer: Writer, index: number) => {
    // Starting at the index staggers the undos: the first writer takes back in rounds 0, 3, 6 and
    // 9, the second in rounds 2, 5, 8 and 11. A word taken back is written again, so each ends
    // with 2 + 12 = 14 words.
    for (let time = index; time < 12 + index; time++) {
      await rest(750);
      await writer.write(1);
      if (time % 3 > 0) continue;
      await writer.takeBack();
      await writer.write(1);
    }
  };
  await Promise.all(writers.map(writeAndTakeBack));
  await expectAllWords(windows, writers);
});

test.for([
  ['wireframe', 2],
  ['mindcove', 5],
] as const)('an outage of a %s in the middle of a word, for %i seconds, takes no word', async ([drawingType, seconds]) => {
  const { windows, writers } = await start(drawingType, false);
  let isOver = false;
  const writeOn = async (writer: Writer) => {
    // The flag is looked at between words, so the writing goes on through the cut and the return,
    // however long they take. The five words after it are written with both back in step.
    while (!isOver) await writer.write(1);
    await writer.write(5);
  };
  const writing = Promise.all(writers.map(writeOn));
  await new Promise((resolve) => setTimeout(resolve, 1500));
  for (const { wire } of writers) wire.cut();
  // The window that saves next is the first to be back, and alone.
  await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
  writers[0].wire.mend();
  // Not awaited, as both keep writing meanwhile. The second window stays cut off for another 1.5
  // seconds, so its edits meet a project that has been saved without them.
  void writers[0].page.evaluate(() => hands.main.editorController.saveProject());
  await new Promise((resolve) => setTimeout(resolve, 1500));
  writers[1].wire.mend();
  for (const { page } of writers) await page.waitForFunction(() => hands.main.rtc?.isInStep, null, { polling: 100 });
  // Has to come before the await below, since the writers stop for nothing else.
  isOver = true;
  await writing;
  await expectAllWords(windows, writers);
});

test.for(['at once', 'over a cut line'])('a word that two correct %s stands there once', async (way) => {
  const { windows, writers } = await start('mindcove');
  const [ada, grace] = writers;
  // Typed past `write`, so no list holds these words, and the last line of the test has to judge
  // the result.
  await ada.page.keyboard.type(' recieve it');
  await grace.page.locator('.editor-text', { hasText: 'recieve it' }).waitFor();
  await rest(1500);
  const correct = async ({ page }: Writer, keys: readonly string[]) => {
    for (const key of keys) await page.keyboard.press(key, { delay: 120 });
  };
  const back = (count: number) => Array<string>(count).fill('ArrowLeft');
  for (const { page } of writers) await page.keyboard.press('Control+End');
  // From the end of "recieve it", five steps lead to "recie|ve it" and three to "recieve| it". Two
  // deletions and "ei" then give "receive it", and so do four deletions and "eive": the same
  // correction by different keys.
  await Promise.all([correct(ada, back(5)), correct(grace, back(3))]);
  // Cut after the carets are in place, so that both correct the same old word without hearing of
  // each other.
  if (way !== 'at once') for (const { wire } of writers) wire.cut();
  await Promise.all([
    correct(ada, ['Backspace', 'Backspace', ...'ei']),
    correct(grace, ['Backspace', 'Backspace', 'Backspace', 'Backspace', ...'eive']),
  ]);
  for (const { wire } of writers) wire.mend();
  for (const { page } of writers) await page.waitForFunction(() => hands.main.rtc?.isInStep, null, { polling: 100 });
  await expectAllWords(windows, writers);
  // The whole text is compared, as a correction applied twice would still contain all the right
  // letters.
  expect((await windows.states())[0]?.[0]).toContain('>Plan: receive it<');
});

/**
 * Sets the unfinished text of an input method, with the caret behind it. A further call replaces
 * that text instead of adding to it, as when somebody goes on composing.
 */
const composeIn = (keyboard: CDPSession, text: string) =>
  keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });

test('what somebody writes while the input method of another is at work in the same note stays', async () => {
  const { windows, writers } = await start('mindcove');
  const [ada, grace] = writers;
  const keyboard = await ada.page.context().newCDPSession(ada.page);
  const compose = async (text: string) => {
    await composeIn(keyboard, text);
    await rest(1200);
  };
  // This composition stays open while the other writes two words; it then grows and is at last
  // replaced by the chosen characters.
  await compose('か');
  await grace.write(2);
  for (const text of ['かん', 'かんじ']) await compose(text);
  await keyboard.send('Input.insertText', { text: '漢字' });
  await expectAllWords(windows, writers);
  expect((await windows.states())[0]?.[0]).toContain('漢字');
});

test('whoever rests behind a Korean syllable of a note sees what others write', async () => {
  const { windows, writers } = await start('mindcove');
  const [ada, grace] = writers;
  await ada.page.keyboard.type(' ');
  const keyboard = await ada.page.context().newCDPSession(ada.page);
  for (const text of ['ㅎ', '하', '한']) await composeIn(keyboard, text);
  await grace.page.keyboard.press('Control+Home');
  await grace.page.keyboard.type('So ');
  // The words at the start have to show while the syllable is still the input method's, before any
  // further key of this window.
  await ada.page.locator('.editor-text', { hasText: /^So / }).waitFor();
  await keyboard.send('Input.insertText', { text: '글' });
  await expectAllWords(windows, writers);
  expect((await windows.states())[0]?.[0]).toContain('한글');
});

test('a Korean word that is begun where somebody else has just begun another becomes no part of that', async () => {
  const { windows, writers } = await start('mindcove');
  const [ada, grace] = writers;
  await ada.page.keyboard.type(' ');
  // Once the space has arrived, both carets can stand at the same place, behind "Plan: ".
  await grace.page.waitForFunction(() => /\s$/.test(hands.main.editorController.textEditor?.field.textContent ?? ''));
  await grace.page.keyboard.press('Control+End');
  await grace.page.keyboard.type('for');
  await ada.page.locator('.editor-text', { hasText: 'for' }).waitFor();
  const keyboard = await ada.page.context().newCDPSession(ada.page);
  for (const text of ['ㅎ', '하', '한']) await composeIn(keyboard, text);
  await keyboard.send('Input.insertText', { text: '한' });
  await expectAllWords(windows, writers);
  // Checks the order and the space too: "한for" or "for한" would hold all letters and still be
  // wrong.
  expect((await windows.states())[0]?.[0]?.match(/>(Plan:[^<]*)</)?.[1]).toBe('Plan: 한 for');
});

test('what somebody deletes while another writes in it comes back with all words when the writer says so', async () => {
  const { windows, writers } = await start('mindcove', false);
  const [ada, grace] = writers;
  await ada.write(4);
  await grace.page.evaluate(() => {
    const { editorController: editor } = hands.main;
    // Flattening makes an empty list of a component that isn't there.
    editor.editManager.deleteComponent([editor.getComponentByCId('a') ?? []].flat());
  });
  // The offer appears to the one who was writing; accepting it must bring the note back in both
  // windows, with all four words.
  await ada.page.getByRole('button', { name: 'Bring it back' }).click();
  await grace.page.waitForFunction(() => hands.main.editorController.getComponentByCId('a'));
  await expectAllWords(windows, writers);
});

test('an undo of placing a note leaves it when somebody else has written in it', async () => {
  const { windows, writers } = await start('mindcove', false);
  const [ada, grace] = writers;
  await ada.page.keyboard.press('Escape');
  await ada.page.keyboard.press('Control+d');
  // After duplicating, the copy is what is selected, and its `cid` is how the other window finds
  // it.
  const copy = await ada.page.evaluate(
    () => hands.main.editorController.selectedItems.map((item) => String(Reflect.get(item, 'cid')))[0] ?? '',
  );
  await grace.page.waitForFunction((cid) => hands.main.editorController.getComponentByCId(cid), copy);
  await grace.begin(copy);
  await grace.write(2);
  // The undo must come after the other's words have arrived here, for they are what should hold it
  // back.
  await ada.page.getByText('grace1x').waitFor();
  await ada.page.keyboard.press('Control+z');
  await ada.page.getByText('Others have written in this meanwhile').waitFor();
  await expectAllWords(windows, writers);
});

const rest = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

test.for(['wireframe', 'mindcove'])(
  'no word of a %s is lost when the service restarts, the network is cut, or a window closes or crashes in the middle of it',
  async (drawingType) => {
    const { windows, writers } = await start(drawingType);
    const [ada, grace] = writers;
    const inTheMiddle = async (event: () => Promise<unknown>) => {
      // Started but not awaited: twelve words take about two seconds at this pace, so the event
      // after 900 ms falls amid them.
      const writing = Promise.all(writers.map((writer) => writer.write(12)));
      await rest(900);
      await event();
      await writing;
    };
    await inTheMiddle(() => windows.restartService(500));
    await inTheMiddle(async () => {
      ada.wire.cut();
      await rest(700);
      ada.wire.mend();
    });
    await Promise.all([ada.write(5).then(() => ada.reopen('a')), grace.write(20)]);
    await ada.write(3);
    // What was written in the dark lies on this machine.
    grace.wire.cut();
    await grace.write(8);
    // The crash may come only when the last word is put aside, because the service has heard
    // nothing of it over the cut line.
    await expect.poll(() => grace.isPutAside()).toBe(true);
    grace.wire.mend();
    await Promise.all([grace.reopen('a', true), ada.write(10)]);
    await grace.write(3);
    await expectAllWords(windows, writers);
  },
);

test.for([
  [1, 'markdown'],
  [2, 'markdown'],
  [3, 'rich text'],
  [4, 'rich text'],
] as const)('two who write at random in one document keep all their words through outages (%i, %s)', async ([seed, form]) => {
  const { windows, writers } = await start('mindcove', false);
  const [ada, grace] = writers;
  // `start` has left both in notes, and those have to be closed before the document opens.
  await Promise.all(writers.map(({ page }) => page.evaluate(() => hands.main.editorController.stopEditingText())));
  await ada.beginDocument(form === 'markdown' ? 'written' : 'rich');
  await grace.beginDocument(form === 'markdown' ? 'source' : 'rich');
  const writing = Promise.all(writers.map((writer, index) => writer.wander(20, seed + index)));
  // The outages differ in length and take turns, with 1.5 seconds between them in which both lines
  // are up.
  for (const [{ wire }, time] of [
    [ada, 300],
    [grace, 2000],
    [ada, 900],
  ] as const) {
    await rest(1500);
    wire.cut();
    await rest(time);
    wire.mend();
  }
  await writing;
  await windows.quiet();
  // A component that grows with its text changes its height by an edit, which has to be made
  // before the states are compared.
  for (const { page } of writers) await page.waitForFunction(isAsHighAsItsText, form === 'markdown' ? 'm' : 'd');
  for (const { page } of writers) {
    await page.keyboard.press('Escape');
    await page.locator('.written-view, .cm-editor').waitFor({ state: 'detached' });
  }
  await expectAllWords(windows, writers);
});

/**
 * Runs in the page, so it uses nothing from around it. A text or box that isn't there yet answers
 * false, and the waiting goes on.
 */
function isAsHighAsItsText(id: string): boolean {
  const text = document.querySelector<HTMLElement>(`#${id} .written-body`);
  const box = document.querySelector<HTMLElement>(`#${id}`);
  return text !== null && box !== null && Math.abs(box.offsetHeight - text.offsetHeight) < 4;
}
