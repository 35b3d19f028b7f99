/*
 * Tests the kanban power-up together with the page in its frame, in a real browser. `open` loads a
 * stored board and returns two views of it: `titles` reads the editor's document and `shown` reads
 * what the page displays, so comparing them tells whether both sides agree. `fromPeer` plays the
 * part of a co-editor. Messages between editor and page take time, so most results are polled for.
 * Several tests replace controllers on the global `qz_main`, which the power-up uses to pick
 * files.
 */
import '../../../../../styles/index.css';
import ownFont from '@fontsource/pacifico/files/pacifico-latin-400-normal.woff2?url';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { encodeDocument } from '../../../../../../contract/powerups/frame.ts';
import { type Board, type Card, findCard } from '../../../../../../contract/powerups/kanban.ts';
import { addCustomFamily } from '../../../../common/fonts/local-fonts.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/**
 * A function, so that each test starts from a fresh board, and expected values cannot be changed
 * by the test that compares with them.
 */
const sample = (): Board => ({
  columns: [
    { id: 'todo', title: 'To Do', cards: [card('a', { description: 'About the checkout' }), card('b')] },
    { id: 'done', title: 'Done', cards: [card('c')] },
  ],
  settings: {},
});
const card = (id: string, more?: Partial<Card>): Card => ({ id, title: `Card ${id}`, ...more });

/**
 * Returns stored markup as a string, so two boards on one page are made by joining two results.
 */
const stored = (data: string, eid = 'k', x = 20) => storedPowerUp('QZ_Kanban_ID', 'kanbanData', data, { eid, x });

async function open(components = stored(encodeDocument(sample())), role: 'Owner' | 'Reviewer' = 'Owner') {
  const { editor, powerUp: kanban, inside, all } = await openPowerUp<QZ_Kanban_ID>(components, role);
  // One list of titles per column, without the cards that a search has hidden.
  const shown = () =>
    all('.kanban-cards').map((list) => [...list.querySelectorAll('article:not([hidden]) h3')].map((each) => each.textContent));
  const titles = () => kanban.document?.columns.map(({ cards }) => cards.map(({ title }) => title));
  /** As a co-editor's change arrives: without an undo step. */
  const fromPeer = (change: (board: Board) => unknown) => {
    const board = kanban.readText(kanban.kanbanData) as Board;
    change(board);
    kanban.kanbanData = encodeDocument(board);
  };
  return { editor, kanban, inside, all, shown, titles, fromPeer };
}

/**
 * If the card does not exist, the title goes to a throwaway object and the board stays as it was.
 */
const retitle = (id: string, title: string) => (board: Board) => Object.assign(findCard(board, id)?.card ?? {}, { title });

test('a double click enters, each change inside is one undo step that Ctrl+Z there takes back, and a press beside it leaves', async () => {
  const { editor, kanban, inside, shown, titles } = await open();
  await userEvent.dblClick(kanban.element);
  await inside.getByRole('button', { name: 'Add card' }).last().click();
  // Enter saves a card and opens the field for the next one. Escape drops what is typed, so three
  // titles make only two cards and two undo steps.
  await userEvent.keyboard('First{Enter}Second{Enter}Dropped{Escape}');
  await expect.poll(() => titles()?.[1]).toEqual(['Card c', 'First', 'Second']);
  expect(editor.page?.undo).toHaveLength(2);
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.poll(() => shown()[1]).toEqual(['Card c', 'First']);
  // Redo brings the second card back. The zoom key is pressed inside the frame and must still
  // reach the editor, whose scale goes to 0.9 without adding an undo step.
  await userEvent.keyboard('{Control>}y{/Control}{Control>}-{/Control}');
  await expect.poll(() => [shown()[1]?.length, editor.SCALE]).toEqual([3, 0.9]);
  expect(editor.page?.undo).toHaveLength(2);
  await userEvent.click(editor.canvas.holder, { position: { x: 20, y: 20 } });
  // Once the board is left, its frame is inert, so it takes no clicks or keys until it is entered
  // again.
  expect([kanban.presence.isEntered, kanban.frame.holder.inert]).toEqual([false, true]);
});

test('a list is added, named, coloured and deleted, and the board is as wide as its lists', async () => {
  const { editor, kanban, inside, all } = await open();
  editor.showQuickSettings = true;
  // Even with automatic size off, the width is expected to follow the number of lists below.
  kanban.autoSize = false;
  kanban.openEditor();
  await inside.getByRole('button', { name: 'Add list' }).click();
  await userEvent.keyboard('Later{Enter}');
  // A new list is selected at once. Its width of 924 is 48 plus three times 292; after a list is
  // deleted, two of them give 632.
  await expect.poll(() => [kanban.selectedColumn?.title, kanban.width]).toEqual(['Later', 924]);
  await expect.element(page.getByRole('button', { name: 'List colour', exact: true })).toBeVisible();
  kanban.post('setcolumncolor', { columnId: kanban.selectedColumnId, color: '#112233' });
  await expect.poll(() => all('.kanban-list')[2]?.style.getPropertyValue('--accent')).toBe('#112233');
  await inside.getByRole('button', { name: 'More for To Do' }).click();
  await inside.getByRole('menuitem', { name: 'Delete list' }).click();
  // The question appears in the editor's own page and not in the frame, hence `page` and not
  // `inside`.
  await page.getByRole('alertdialog', { name: 'Delete "To Do" and its 2 card(s)?' }).getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => [kanban.document?.columns.map(({ title }) => title), kanban.width]).toEqual([['Done', 'Later'], 632]);
});

test('the search finds titles and descriptions', async () => {
  const { kanban, shown } = await open();
  kanban.openEditor();
  // The word is in capitals and stands only in the description of card a, so this covers both the
  // case and the search beyond titles.
  await userEvent.keyboard('{Control>}f{/Control}CHECK');
  await expect.poll(shown).toEqual([['Card a'], []]);
  // Escape ends the search and shows all cards again, but does not leave the board.
  await userEvent.keyboard('{Escape}');
  await expect.poll(shown).toEqual([['Card a', 'Card b'], ['Card c']]);
  expect(kanban.presence.isEntered).toBe(true);
});

test('a save that crosses a co-editor’s change keeps both, and undo takes back one’s own alone', async () => {
  const { kanban, shown, titles, fromPeer } = await open();
  // The page has not answered this command yet when the co-editor's text is written, so its save
  // is based on the older board and has to be merged.
  kanban.post('updatecard', { cardId: 'a', columnId: 'todo', card: { title: 'Mine' } });
  fromPeer(retitle('c', 'Theirs'));
  kanban.follow();
  await expect.poll(titles).toEqual([['Mine', 'Card b'], ['Theirs']]);
  await expect.poll(shown).toEqual(titles());
  // Only the title set here goes back. Restoring the whole earlier text would lose the co-editor's
  // title too.
  QZ_ChangeManager.execUndo();
  await expect.poll(shown).toEqual([['Card a', 'Card b'], ['Theirs']]);
});

test('what arrives disturbs neither typing nor a drag, and is not lost', async () => {
  const { kanban, inside, all, shown, titles, fromPeer } = await open();
  kanban.openEditor();
  await inside.getByRole('button', { name: 'Add card' }).first().click();
  // The title is half typed and its field stays open while the board changes around it.
  await userEvent.keyboard('Ha');
  fromPeer(({ columns }) => columns[0]?.cards.unshift(card('d')));
  await expect.poll(() => shown()[0]).toContain('Card d');
  // The co-editor swaps the two lists four times. The list with card d goes to place 1, 0, 1 and
  // 0, so it ends where it began, with the field still in it.
  for (const place of [1, 0, 1, 0]) {
    fromPeer(({ columns }) => columns.reverse());
    await expect.poll(() => shown()[place]).toContain('Card d');
  }
  // The rest of the word must reach the same field. Had a redraw replaced it, the card could not
  // be called "Half".
  await userEvent.keyboard('lf{Enter}{Escape}');
  await expect.poll(() => titles()?.[0]).toEqual(['Card d', 'Card a', 'Card b', 'Half']);

  // The change arrives just as the drag starts, while the page holds card a. Both must survive:
  // card e at the top of the list, and card a dropped above card c.
  all('.kanban')[0]?.addEventListener('start', () => fromPeer(({ columns }) => columns[1]?.cards.unshift(card('e'))));
  await pull(all('[data-id=a]')[0], all('[data-id=c]')[0]);
  await expect.poll(titles).toEqual([
    ['Card d', 'Card b', 'Half'],
    ['Card e', 'Card a', 'Card c'],
  ]);
  await expect.poll(shown).toEqual(titles());
  // The press and release of the drag must not count as a click, which would open the card.
  expect(document.querySelector('dialog')).toBeNull();
});

/** Drags one element of a frame to the top of another. */
async function pull(from?: HTMLElement, to?: HTMLElement): Promise<void> {
  // Sends a pointer event 40 pixels in from the element's left edge and `down` pixels below its
  // top. It then waits 120 ms, to give the drag time to react before the next event.
  const point = (type: string, element?: HTMLElement, down = 4) => {
    const { left = 0, top = 0 } = element?.getBoundingClientRect() ?? {};
    from?.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'mouse', clientX: left + 40, clientY: top + down }),
    );
    return new Promise((resolve) => setTimeout(resolve, 120));
  };
  await point('pointerdown', from);
  // Eight pixels down on the same element, from 4 to 12, so that the press becomes a drag.
  await point('pointermove', from, 12);
  // Two pixels above the target, which puts the card before it.
  await point('pointermove', to, -2);
  // The button is released only after the card has moved into the target's list. If it never does,
  // this loop runs until the test times out.
  while (from?.parentElement !== to?.parentElement) await new Promise(requestAnimationFrame);
  await point('pointerup', to);
}

test('the dialog writes only what was changed, shows what arrives, and steps to the next card', async () => {
  const { kanban, inside, fromPeer } = await open();
  const first = () => findCard(kanban.document as Board, 'a')?.card;
  kanban.openEditor();
  await inside.getByRole('article', { name: 'Card a' }).click();
  const dialog = page.getByRole('dialog', { name: 'Card' });
  await dialog.getByText('About the checkout').click();
  // Left unsaved on purpose: the co-editor's change comes while the field still has this text.
  await dialog.getByRole('textbox', { name: 'Description' }).fill('See example.com **now**');
  fromPeer((board) => Object.assign(findCard(board, 'a')?.card ?? {}, { title: 'Theirs', dueDate: '2026-03-05' }));
  await expect.element(dialog.getByText('Mar 5, 26')).toBeVisible();
  await dialog.getByRole('button', { name: 'Priority' }).click();
  await page.getByText('High').click();
  // Each of these buttons opens a small dialog with the button's name. Escape closes that one and
  // leaves the card's dialog open for the next step.
  for (const [action, choice] of Object.entries({ Labels: 'green', Members: 'Ada Byron' })) {
    await dialog.getByRole('button', { name: action }).click();
    await page.getByRole('dialog', { name: action }).getByLabelText(choice).first().click();
    await userEvent.keyboard('{Escape}');
  }
  await dialog.getByRole('textbox', { name: 'Comment' }).fill('Soon');
  await userEvent.keyboard('{Enter}');
  // The co-editor's title and date stand beside the new description. A dialog that saved the whole
  // card as it was opened would have put the old title back.
  await expect.poll(first).toMatchObject({
    ...{ title: 'Theirs', dueDate: '2026-03-05', description: 'See example.com **now**', priority: 'high' },
    labels: [{ color: '#61bd4f', text: '' }],
    assignees: [{ name: 'Ada Byron', email: 'ada@example.com', id: 'ada@example.com' }],
    comments: [{ text: 'Soon', authorEmail: 'ada@example.com' }],
  });
  fromPeer((board) => findCard(board, 'a')?.card.comments?.push({ id: 'x', text: 'Not yours', authorEmail: 'grace@example.com' }));
  await expect.element(dialog.getByText('Not yours')).toBeVisible();
  // Two comments are shown but only one can be deleted, as the other has a different author.
  expect(dialog.getByRole('button', { name: 'Delete comment' }).elements()).toHaveLength(1);

  await dialog.getByRole('button', { name: 'Next card' }).click();
  await expect.element(dialog.getByRole('textbox', { name: 'Title' })).toHaveValue('Card b');
  await dialog.getByRole('button', { name: 'Delete card' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(findCard(kanban.document as Board, 'b')).toBeUndefined();
});

test('a cover of the wrong type is refused; a video plays in its card, which stays closed', async () => {
  const { kanban, inside, all } = await open();
  // Replaces the media library with one that gives this file at once, without asking the user.
  const offer = (id: string, type: string) => Object.assign(qz_main, { imageController: { pick: async () => ({ id, type }) } });
  const covered = () => findCard(kanban.document as Board, 'a')?.card;
  offer('v.mp4', 'video');
  // Kept as a promise, because it ends only after the message below has been answered.
  const refused = kanban.openCoverMediaLibrary('image', 'a');
  await page.getByRole('alertdialog', { name: 'Please select a image file' }).getByRole('button').click();
  await refused;
  expect(covered()).not.toHaveProperty('coverType');
  await kanban.openCoverMediaLibrary('video', 'a');
  kanban.openEditor();
  await inside.getByRole('button', { name: 'Play video' }).click();
  // The same address is expected in two `source` elements of the one video.
  expect(all('source').map((source) => source.getAttribute('src'))).toEqual(Array(2).fill(kanban.getCoverMediaUrl('video', 'v.mp4')));
  // A click on the play button lies within the card but must not open it.
  expect(document.querySelector('dialog')).toBeNull();
  kanban.post('removecardcover', { cardId: 'a', columnId: 'todo' });
  // The strict comparison also fails on keys that are left as undefined, so the cover's fields
  // must be gone from the card altogether.
  await expect.poll(covered).toStrictEqual(sample().columns[0]?.cards[0]);
});

test('a page that asks for a picture or an icon gets what the user picks', async () => {
  const { kanban } = await open();
  const imageController = { pick: async () => ({ id: 'a.png' }) };
  // The icon library hands its choice to a callback, unlike the picture library, which returns a
  // promise.
  const artworkController = { pick: (_anchor: Element, _kind: string, take: (path: string) => void) => take('/svg/default/star.svg') };
  Object.assign(qz_main, { imageController, artworkController });
  const heard: unknown[] = [];
  // Listens within the frame, to catch what the page is actually sent. Both kinds of answer carry
  // `iconselected` and differ in their `type`.
  kanban.frame.element?.contentWindow?.addEventListener(
    'message',
    ({ data }) => data.includes('iconselected') && heard.push(JSON.parse(data)),
  );
  // Called as if the page had asked. Neither request waits for the other, so the checks below do
  // not depend on the order of the answers.
  for (const cmd of ['pickimage', 'pickicon']) kanban.setReceiveMessage({ cmd } as never);
  await expect.poll(() => heard).toHaveLength(2);
  expect(heard).toContainEqual(expect.objectContaining({ type: 'image', imgurl: expect.stringMatching(/a\.png$/) }));
  expect(heard).toContainEqual(expect.objectContaining({ type: 'icon', pack: 'default', imgurl: expect.stringMatching(/star\.svg$/) }));
});

test('a font that only the editor can load is lent to the page', async () => {
  const { kanban } = await open();
  addCustomFamily('own.woff2', async () => (await fetch(ownFont)).arrayBuffer());
  kanban.fontType = 'own.woff2';
  const inner = kanban.frame.element?.contentDocument as Document;
  // Measures three narrow letters on a canvas of the frame's document. Until the font is there,
  // the fallback makes both widths equal; the handwriting font makes the text more than 5 pixels
  // narrower.
  const widthIn = (family: string) =>
    Object.assign(inner.createElement('canvas').getContext('2d') as CanvasRenderingContext2D, { font: `20px ${family}` }).measureText('iii')
      .width;
  await expect.poll(() => widthIn('"own.woff2", monospace')).toBeLessThan(widthIn('monospace') - 5);
});

test('a Reviewer reads cards, and a save from their frame is refused', async () => {
  const { kanban, inside, all } = await open(undefined, 'Reviewer');
  expect(all('button')).toEqual([]);
  await inside.getByRole('article', { name: 'Card b' }).click();
  await expect.element(page.getByText('No description')).toBeVisible();
  expect(document.querySelector('dialog :is(input, aside)')).toBeNull();
  // Goes past the missing buttons and sends a save with no lists at all. The document must still
  // equal the sample.
  kanban.setReceiveMessage({ cmd: 'savedata', data: encodeDocument({ columns: [] }) } as never);
  expect(kanban.document).toEqual(sample());
});

// The first text is no JSON even when decoded; the second is valid JSON, but its `columns` is not
// a list.
test.each(['%7Bbroken', encodeDocument({ columns: 'none' })])(
  'the document %s shows one sentence and is never saved over',
  async (data) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { editor, kanban, all } = await open(stored(data));
    expect(all('body')[0]?.textContent.trim()).toBe('This content cannot be read.');
    kanban.post('setlistcolor', { color: '#000000' });
    kanban.setReceiveMessage({ cmd: 'savedata', data: encodeDocument(sample()) } as never);
    // Nothing is expected to happen, so there is nothing to poll for; the wait gives a wrong save
    // time to show itself.
    await new Promise((resolve) => setTimeout(resolve, 200));
    expect([kanban.kanbanData, editor.page?.undo]).toEqual([data, []]);
  },
);

test('messages from another window are ignored on both sides', async () => {
  const { kanban, shown } = await open();
  const data = encodeDocument({ columns: [] });
  const inner = kanban.frame.element?.contentWindow as Window & typeof globalThis;
  // Builds a message with a fitting form and origin but a chosen source. The sender's window is
  // then the only thing that sets it apart from a real one.
  const forged = (fields: object, source: Window) => ({ data: JSON.stringify({ ...fields, data }), origin: location.origin, source });
  dispatchEvent(new MessageEvent('message', forged({ type: 'component', cmd: 'savedata', compid: 'k' }, window)));
  // Made with the frame's own `MessageEvent`, as that window has its own set of classes.
  inner.dispatchEvent(new inner.MessageEvent('message', forged({ id: 'qz_kanban', cmd: 'loaddata' }, inner)));
  await new Promise(requestAnimationFrame);
  expect([kanban.document, shown().length]).toEqual([sample(), 2]);
});

// The second board lies 9000 pixels to the right, out of view. It has no frame element and yet
// counts as loaded, so nothing waits for it.
test('a far board has no frame until a command needs one, and that command is not lost', async () => {
  const { editor } = await open(stored(encodeDocument(sample())) + stored(encodeDocument(sample()), 'far', 9000));
  const far = editor.page?.getComponentByCID('far') as QZ_Kanban_ID;
  expect([far.frame.element, far.embedLoaded]).toEqual([null, true]);
  // The command has to create the frame, wait until its page is ready and only then be carried
  // out.
  far.post('setlistcolor', { color: '#abcdef' });
  await expect.poll(() => far.document?.settings).toEqual({ listColor: '#abcdef' });
});

test('the page follows font, size and a reload, and comes back after deleting and undo', async () => {
  const { editor, kanban, all } = await open();
  const { height } = kanban;
  // The larger font makes the cards taller, and the board's height must grow with them by more
  // than 40.
  Object.assign(kanban, { fontType: 'lato', fontSize: 30 });
  await expect.poll(() => all('body')[0]?.style.fontFamily).toContain('Lato');
  await expect.poll(() => kanban.height).toBeGreaterThan(height + 40);

  const [main] = all('main');
  editor.selectItems([kanban]);
  kanban.frame.element?.contentWindow?.location.reload();
  // Passes only when there is a `main` element other than the one from before. While the page
  // loads there is none, and that does not count.
  await expect.poll(() => ![main, undefined].includes(all('main')[0])).toBe(true);
  editor.editManager.deleteComponent();
  expect(document.querySelector('iframe')).toBeNull();
  await new Promise(requestAnimationFrame);
  QZ_ChangeManager.execUndo();
  // The frame is a new one after the undo, and its page must show all three cards again.
  await expect.poll(() => document.querySelector('iframe')?.contentDocument?.querySelectorAll('article').length).toBe(3);
});

// The answer can be good JSON, no JSON, or an object without lists. Where no cards are given, the
// board is expected to stay as it was.
test.each([
  ['{"columns":[{"title":"Ideas","cards":[{"title":"One"}]}],"settings":{"boardTitle":"Plan"}}', [['One']], 'Plan'],
  ['not JSON', undefined, ''],
  [{ events: [] }, undefined, ''],
])('the AI’s answer %j', async (generatedtext, cards, title) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { editor, kanban, shown } = await open();
  const before = shown();
  // The cards of the good answer have no ids, and the board must take them all the same.
  kanban.sendGenText({ data: { generatedtext } });
  await expect.poll(shown).toEqual(cards ?? before);
  // A board that is taken over makes exactly one undo step and passes its `boardTitle` on; a
  // refused answer makes none.
  expect([kanban.tempTitle, editor.page?.undo.length]).toEqual([title, cards ? 1 : 0]);
});
