/*
 * Checks that what somebody was writing outlives the window it was written in, whether they change
 * boards, close the window, go back to the dashboard or are signed out. Tables of functions know
 * the way to each place where one can write; the tests loop over them, let `typeInField` type
 * wherever the focus then is, and leave without waiting for a save. The proof is read from the XML
 * of the page in the editor, or from the field itself in a newly opened window. Most loops carry
 * the current window along, since each round ends with the old one closed.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import type { QZ_BYOC } from '#editor/components/web/QZ_BYOC.ts';
import { closeWindow, pressToClose } from './harness/close-window.ts';
import { Hand } from './harness/Hand.ts';
import { insideArtifact, whenShown } from './harness/inside-artifact.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openWorkspace, row, shows } from './harness/open-workspace.ts';
import { soon } from './harness/patience.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * Has to leave the focus where typing should go, as the words are typed right afterwards without
 * another click. `part` is a selector for the component, for those that need one.
 */
type Begin = (page: Page, part: string) => Promise<unknown>;

/**
 * Exact, because Playwright otherwise matches parts of names regardless of case: `Pages` would
 * find `All pages` too.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** What a double click opens. */
const inside: Begin = (page) => page.evaluate(() => qz_main.editorController?.editText());

/** The places of a board in which one writes, by the kind of component, with the way to where the keys go. */
const places: Record<string, Begin> = {
  QZ_Note2: inside,
  QZ_Rectangle2: inside,
  QZ_Markdown2_ID: inside,
  QZ_Document_ID: inside,
  QZ_CodeBlock_ID: inside,
  // `inside` ignores `part` and opens whatever is selected, so the component must have been
  // selected before, as `place` does. A grid then needs a second step into one cell. `force` skips
  // Playwright's checks, among them that nothing else lies over the cell.
  QZ_Spreadsheet_ID: async (page, part) => {
    await inside(page, part);
    await page.locator(`${part} td[data-row="1"][data-col="1"]`).dblclick({ force: true });
  },
  QZ_Kanban_ID: async (page, part) => {
    await inside(page, part);
    await page.locator(part).getByRole('button', { name: 'Add card' }).first().click();
  },
  QZ_BoardTable_ID: async (page, part) => {
    await inside(page, part);
    await page.locator(`${part} td`).nth(1).dblclick({ force: true });
  },
  // Goes straight to the second cell, without opening the component first.
  QZ_AdvancedDataGrid: (page, part) => page.locator(`${part} .qzDataGridCell`).nth(1).dblclick({ force: true }),
  // In its frame, of which the window hears nothing.
  QZ_BYOC: async (page, part) => {
    await page.evaluate(() => {
      const [block] = qz_main.editorController?.selectedItems ?? [];
      (block as unknown as QZ_BYOC).saveHTML('<p>Shop</p>');
    });
    // Waits until the new content has arrived in the frame, so that editing begins on this
    // paragraph and not on what the frame held before.
    await page.frameLocator(`${part} iframe`).getByText('Shop').waitFor();
    await inside(page, part);
  },
  // In a form beside the day.
  QZ_Calendar_ID: async (page, part) => {
    await inside(page, part);
    await page.locator(`${part} .calendar-day`).nth(10).click();
  },
  // In a field of the panel.
  QZ_VerticalBarChart: async (page) => {
    const title = page.getByRole('complementary').getByLabel('Title');
    // `isVisible` answers at once instead of waiting. The button is pressed only while the field
    // is hidden, so settings that are already unfolded are left alone.
    if (!(await title.isVisible())) await button(page, 'Advanced settings').click();
    await title.click();
  },
};

/**
 * Makes a component, selects it so that `inside` has something to open, scrolls to it and answers
 * a selector for it. The kind is handed over as an argument because the function runs in the page,
 * where variables of the test do not exist. The attribute form of the selector works for any id,
 * even one that starts with a digit.
 */
const place = (page: Page, kind: string) =>
  page.evaluate(async (kind) => {
    const editor = qz_main.editorController;
    // Pictures of the page, in which all this would be drawn again, take as much as the writing.
    Object.assign(editor?.store ?? {}, { requestPictures: async () => {} });
    const made = await editor?.createComponent(kind, 200, 200);
    if (made) editor?.selectItems([made as never]);
    if (made) editor?.scrollToComponent(made as never);
    return `[id="${made?.eid}"]`;
  }, kind);

/** What was written belongs to the component in which it was: that is opened again. */
const placeOnce = async (page: Page, kind: string) => {
  // Takes the first component of the kind, so it suits boards with one of each. In the first
  // window it finds none and one is made; after reopening it finds that same one, with the
  // unfinished words belonging to it.
  const eid = await page.evaluate((kind) => {
    const editor = qz_main.editorController;
    const there = editor?.page?.childComponents.data.find(({ NAME }) => NAME === kind);
    if (there) editor?.selectItems([there]);
    return there?.eid;
  }, kind);
  return eid ? `[id="${eid}"]` : place(page, kind);
};

/** Writes a word into this kind of place, and answers it. */
async function write(page: Page, kind: string): Promise<string> {
  // Each kind gets its own word, so a failure shows whose text was lost: `QZ_Note2` gives
  // `KeptQZNote2`.
  const word = `Kept${kind.replaceAll('_', '')}`;
  await places[kind]?.(page, await place(page, kind));
  await typeInField(page, word);
  return word;
}

const expectWords = (page: Page, words: readonly string[]) =>
  expect
    .poll(async () => {
      // Answers the words that are missing rather than yes or no, so a failure lists them. Until a
      // page is loaded the XML is empty and all words count as missing, which keeps the poll
      // going. With no words to look for it passes at once, as in the first round of the test
      // below.
      const stored = await page.evaluate(() => qz_main.editorController?.page?.formXML() ?? '');
      return words.filter((word) => !stored.includes(word));
    })
    .toEqual([]);

test('whatever somebody writes is there after they have gone to another board in the same moment', async () => {
  const app = await shareApplication({ signedIn: true });
  const { page } = await openWorkspace(app, ['Here', 'There']);
  const written = { Here: [] as string[], There: [] as string[] };
  // They write on both, and find on each what they wrote before.
  for (const [index, kind] of [...Object.keys(places), ''].entries()) {
    // Even rounds write on Here and go to There, odd ones the other way round. With twelve kinds
    // the last is written in round 11 on There, and the empty entry makes a round 12 that writes
    // nothing but goes to There once more, so that this last word is checked too.
    const [here, there] = index % 2 ? (['There', 'Here'] as const) : (['Here', 'There'] as const);
    if (kind) written[here].push(await write(page, kind));
    // Follows the last key directly. A wait for saving before this click would take away the very
    // moment that is tested.
    await row(page, 'space:Research', there).click();
    await shows(page, there);
    await expectWords(page, written[there]);
  }
});

// The first entry of each pair completes the name of the test, the second is the way to leave.
// Both have to end with the window closed.
test.each([
  ['closed the window', closeWindow],
  ['pressed the logo', (page: Page) => pressToClose(button(page, 'Back to the dashboard'))],
] as const)('whatever somebody writes is there after they have %s in the same moment', async (_way, leave) => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  let page = editor;
  for (const kind of Object.keys(places)) {
    const word = await write(page, kind);
    await leave(page);
    // The next window is opened only once this one is gone, so the words have to come from what
    // was stored and not from a page still alive.
    await expect.poll(() => page.isClosed()).toBe(true);
    page = await openEditor(app, user, project, 'mindcove-editorview');
    await expectWords(page, [word]);
  }
});

test('where no other window is open, the dashboard takes the place of a board, whose last words are kept', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  await (await app.service()).manager<QZ_DerezManager>('QZ_DerezManager').setWorkspaceLayout(user, 'old');
  // Leaves the board as the only window. In the test above the same button closes the board; here
  // it has to turn into the dashboard.
  await (await app.page('signin')).close();
  await inside(editor, await place(editor, 'QZ_Note2'));
  await typeInField(editor, 'Last words');
  // As early as the dashboard can ask.
  await editor.addInitScript(() => {
    // Init scripts run in every document loaded from then on, before its own scripts, hence the
    // check of the path below. `ask` tries again until `shell` exists, then keeps the promise of
    // the answer in the global `asked`. It has to be registered before the button is pressed, or
    // the dashboard would load without it.
    const ask = () => {
      const shell = Reflect.get(globalThis, 'shell');
      if (shell) Object.assign(globalThis, { asked: shell.showMainWindow() });
      else setTimeout(ask);
    };
    if (location.pathname === '/dashboard.html') ask();
  });
  await button(editor, 'Back to the dashboard').click();
  await editor.getByRole('heading', { name: 'Recent projects' }).waitFor();
  // Evaluating the name waits for the promise kept there, so the early request has been answered
  // before the windows are counted.
  await editor.evaluate('asked');
  // The same page object and no other: the window was reused, and the request did not open a
  // second one.
  expect(app.pages).toEqual([editor]);
  const next = await openEditor(app, user, project, 'mindcove-editorview');
  await expect.poll(() => next.evaluate(() => qz_main.editorController?.page?.formXML())).toContain('Last words');
});

test('the details of a page and a question to Veka that nobody has saved or sent are in the next window', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app);
  // Closes the window and opens the project in a new one. Callers must go on with the page it
  // answers, since the old one can no longer be used.
  const reopen = async (page: Page) => {
    await closeWindow(page);
    await expect.poll(() => page.isClosed()).toBe(true);
    return openEditor(app, user, project);
  };
  const openDetails = async (page: Page) => {
    for (const name of ['Pages', 'All pages', 'Sitemap']) await button(page, name).first().click();
    await page.getByRole('dialog').getByRole('button', { name: 'First', exact: true }).click();
  };
  await openDetails(editor);
  await editor.getByLabel('Notes').click();
  await typeInField(editor, 'Kept notes');
  const second = await reopen(editor);
  await openDetails(second);
  await expect.poll(() => second.getByLabel('Notes').inputValue()).toBe('Kept notes');
  await button(second, 'Close details').click();
  for (const _ of [1, 2]) await second.keyboard.press('Escape');
  await second.keyboard.press('Control+j');
  // No Enter follows, so the question stays a draft. The third window must show it without
  // anything being typed there.
  await typeInField(second, 'Half a question');
  const third = await reopen(second);
  await third.keyboard.press('Control+j');
  await expect.poll(() => third.locator('#qzHalvoroInput').inputValue()).toBe('Half a question');
});

/** Forms with words in them, by the way to a field of theirs. */
const forms: Record<string, Begin> = {
  'the code of a block': async (page) => {
    // Has to work twice, before and after the window is closed, so it looks for the block of the
    // first time before making one.
    await placeOnce(page, 'QZ_BYOC');
    await page.evaluate(async () => {
      const editor = qz_main.editorController;
      const [block] = editor?.selectedItems ?? [];
      // The `void` drops what opening the editor returns, so the call does not wait for it. The
      // text area appearing is the sign that one can write.
      void (await editor?.use('byocController'))?.openBYOCeditor(block as never);
    });
    await page.locator('dialog textarea').waitFor();
  },
  'code within a document': async (page) => {
    const part = await placeOnce(page, 'QZ_Document_ID');
    await inside(page, part);
    // The keys that follow go to whatever has the focus, so the document must be open for writing
    // before the command is typed.
    await page.locator(`${part} .written-view`).waitFor();
    await typeInField(page, '/html');
    await page.keyboard.press('Enter');
    await page.getByRole('dialog', { name: 'HTML block' }).waitFor();
  },
  'a comment': async (page) => {
    // One that was begun waits in its pin.
    const begun = await page.evaluate(
      () => qz_main.editorController?.page?.childComponents.data.find(({ NAME }) => NAME === 'QZ_CommentComp')?.eid,
    );
    // Returning here keeps a second comment from being made, which would be empty and not show the
    // words begun in the first.
    if (begun) return page.locator(`#${begun}`).click();
    await page.keyboard.press('c');
    await page.mouse.click(600, 300);
  },
};

test('whoever closes a window in the middle of a form is asked nothing, and finds the words in it again', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  const reopen = async (page: Page) => {
    await closeWindow(page);
    await expect.poll(() => page.isClosed()).toBe(true);
    return openEditor(app, user, project, 'mindcove-editorview');
  };
  let page = editor;
  for (const begin of Object.values(forms)) {
    // Each form sees two windows closed: one with words in it, and one after they were found again
    // and deleted. The same function leads to the field both times.
    await begin(page, '');
    await typeInField(page, 'Half a thought');
    page = await reopen(page);
    await page.getByText('What you were writing is still here').waitFor();
    await begin(page, '');
    // Reads the focused element, so this also proves that the form was opened with the caret in
    // its field. It asks for containing, not equal, as a field may hold other text around the
    // words.
    await expect.poll(() => page.evaluate(() => Reflect.get(document.activeElement ?? {}, 'value'))).toContain('Half a thought');
    // Taken out again, they are offered no more.
    await page.keyboard.press('Control+a');
    await page.keyboard.press('Delete');
    page = await reopen(page);
  }
});

test('a picture that was being edited is as it was in the next window, however soon it is opened there', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app);
  const openPicture = (page: Page) =>
    page.evaluate(async () => {
      const library = await qz_main.editorController?.use('imageController');
      // Listed first, as the collection is read right after and the new window may not have loaded
      // it.
      await library?.listImages();
      const [picture] = library?.imageCollection ?? [];
      if (picture) await library?.openImageEditor(picture.id);
    });
  await editor.evaluate(async () => {
    const canvas = new OffscreenCanvas(80, 60);
    // Blackens the left 40 of 80 pixels, which makes a small picture without needing a file on
    // disk.
    canvas.getContext('2d')?.fillRect(0, 0, 40, 60);
    const picture = await canvas.convertToBlob();
    const library = await qz_main.editorController?.use('imageController');
    await Promise.all(library?.addFiles([new File([picture], 'Beach.png', { type: 'image/png' })]) ?? []);
  });
  await openPicture(editor);
  await button(editor, 'Grey scale').click();
  // Comes right after the click, with no wait for the edit to be stored. The pressed state of the
  // same button in the next window shows whether it was.
  await closeWindow(editor);
  await expect.poll(() => editor.isClosed()).toBe(true);
  const next = await openEditor(app, user, project);
  await openPicture(next);
  await expect.poll(() => button(next, 'Grey scale').getAttribute('aria-pressed')).toBe('true');
});

test('a board opens the picture that was chosen in its library, also after the window has gone while another was edited', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  await editor.evaluate(async () => {
    const library = await qz_main.editorController?.use('imageController');
    // The widths differ, 80 and 50, so that the size shown in the editor tells which picture is
    // open.
    const draw = async (name: string, width: number) => {
      const canvas = new OffscreenCanvas(width, 60);
      canvas.getContext('2d')?.fillRect(0, 0, 40, 60);
      return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
    };
    await Promise.all(library?.addFiles([await draw('Beach.png', 80), await draw('Forest.png', 50)]) ?? []);
  });
  const openPicture = async (page: Page, name: string) => {
    await page.evaluate(async (name) => {
      const library = await qz_main.editorController?.use('imageController');
      await library?.listImages();
      const picture = library?.imageCollection.find((each) => each.name.startsWith(name));
      if (picture) await library?.openImageEditor(picture.id);
    }, name);
    return insideArtifact(page, '.artifact-overlay');
  };
  const overlay = await openPicture(editor, 'Beach');
  await whenShown(overlay.getByText('80 × 60'));
  await overlay.getByRole('button', { name: 'Grey scale' }).click();
  await closeWindow(editor);
  await expect.poll(() => editor.isClosed()).toBe(true);
  const next = await openEditor(app, user, project, 'mindcove-editorview');
  // Beach was left in the middle of an edit. Asking for Forest has to show 50 × 60, not bring back
  // the unfinished 80 × 60.
  await whenShown((await openPicture(next, 'Forest')).getByText('50 × 60'));
});

/** What is more than words, by the sentence that says what would be lost. */
const unfinished: [loss: string, begin: (page: Page) => Promise<unknown>][] = [
  [
    'The data of your chart is not saved.',
    async (page) => {
      // This is the dialog with the data of the chart. The title in the panel, which `places`
      // writes into, is kept without a question; what is in this dialog is not.
      await inside(page, await place(page, 'QZ_VerticalBarChart'));
      await page.getByRole('dialog').getByLabel('Title').click();
    },
  ],
  [
    'Your skill is not saved.',
    async (page) => {
      await button(page, 'Create with AI').click();
      await button(page, 'Skills').click();
      await button(page, 'New skill').click();
      await page.getByRole('dialog').getByRole('textbox').first().click();
    },
  ],
];

test('whoever closes a window with something that is not finished reads what it is, and may go on', async () => {
  const app = await shareApplication();
  const { editor, user, project } = await openProject(app, [], 'mindcove');
  for (const [loss, begin] of unfinished) {
    // The first round uses the window that is already there; it ends closed, so later rounds open
    // a new one.
    const page = editor.isClosed() ? await openEditor(app, user, project, 'mindcove-editorview') : editor;
    await begin(page);
    await typeInField(page, 'Half a thought');
    await closeWindow(page);
    // The sentence from the table comes first in the name of the dialog, so a question about the
    // wrong loss is not found.
    const question = page.getByRole('alertdialog', { name: `${loss} Do you want to close window?` });
    await question.getByRole('button', { name: 'Cancel' }).click();
    await question.waitFor({ state: 'detached' });
    // What was written is still there, with the caret in it.
    await typeInField(page, ', and the other');
    // Looks across the seam between the two pieces: `Half a thought` and `, and the other` have to
    // stand together. That fails if cancelling lost the text, moved the caret or took the focus
    // elsewhere, as nothing is clicked in between.
    await expect.poll(() => page.evaluate(() => Reflect.get(document.activeElement ?? {}, 'value'))).toContain('thought, and the other');
    await soon(async () => {
      await closeWindow(page);
      // The limit of three seconds lets a missing question fail quickly, instead of using up the
      // usual long wait of Playwright.
      await question.waitFor({ timeout: 3000 });
    });
    await pressToClose(question.getByRole('button', { name: 'Close' }));
    await expect.poll(() => page.isClosed()).toBe(true);
  }
});

test('whoever is signed out from another computer writes on, signs in where they are, and all of it is stored', async () => {
  const app = await shareApplication();
  const { editor, user } = await openProject(app);
  const service = await app.service();
  // A second sign-in of the same user, made directly at the service. Changing the password through
  // it is what signs the open window out, and from here on only the new password works.
  const elsewhere = await service.manager<QZ_Authentication>('QZ_Authentication').checkUser(user.username, 'correct horse');
  const accounts = service.manager<QZ_AccountManager>('QZ_AccountManager', elsewhere ?? undefined);
  await accounts.changePassword(elsewhere as UserRecord, 'correct horse', 'battery staple');
  const hand = new Hand(editor);
  await hand.draw('r', [100, 100], [300, 200]);
  await hand.press('Enter');
  await editor.keyboard.type('Ask Grace');
  await editor.getByText('You were signed out').waitFor();
  // Typed while signed out: the window must go on taking keys although nothing can be stored for
  // the moment.
  await editor.keyboard.type(' about the budget');
  await editor.getByRole('button', { name: 'Sign in again' }).click();
  // The form sits in a frame within the board, so the page is not left and the words not yet
  // stored stay in it.
  await editor.frameLocator('iframe[title="Sign in again"]').getByLabel('Password').fill('battery staple');
  await editor.keyboard.press('Enter');
  await editor.getByText('You were signed out').waitFor({ state: 'detached' });
  // Must come before the reload, which throws away whatever exists only in the window. The full
  // sentence afterwards shows that both halves, from before and after the notice, reached the
  // service.
  await editor.getByText('Saved', { exact: true }).waitFor();
  // The key in the address of the window was one of the former sign-in.
  await editor.reload();
  await editor.getByText('Ask Grace about the budget').waitFor();
});
