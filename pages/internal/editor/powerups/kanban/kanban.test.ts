/*
 * Runs the board inside a real editor page in the browser and checks it as a user meets it: keys,
 * drags, dialogs, undo, zoom and changes by co-editors. Nearly every test starts with open, which
 * loads stored components and returns the board with helpers to read and change it. Expectations
 * about what is drawn are mostly polled, because drawing follows a change later, while plain
 * expects state what must hold at once. The undo list of the page is shared by everything on it,
 * so its length shows how many steps an action made.
 */
import '#styles/index.css';
import ownFont from '@fontsource/pacifico/files/pacifico-latin-400-normal.woff2?url';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { addCustomFamily } from '#common/fonts/local-fonts.ts';
import { focusedElement } from '#common/utils/focus.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import { findCard, type KanbanBoard, type KanbanCard } from '#contract/powerups/kanban.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/**
 * A function rather than a constant, so that each test gets fresh objects and may change them.
 * Many numbers below rest on this shape: two lists, with two cards and one.
 */
const sample = (): KanbanBoard => ({
  columns: [
    { id: 'todo', title: 'To Do', cards: [card('a', { description: 'About the checkout' }), card('b')] },
    { id: 'done', title: 'Done', cards: [card('c')] },
  ],
  settings: {},
});
const card = (id: string, more?: Partial<KanbanCard>): KanbanCard => ({ id, title: `Card ${id}`, ...more });

/**
 * Tests that need a second board give it another eid and a large x, which puts it far from the
 * view.
 */
const stored = (data: string, eid = 'k', x = 20) => storedPowerUp('QZ_Kanban_ID', 'kanbanData', data, { eid, x });

async function open(components = stored(encodeDocument(sample())), role: 'Owner' | 'Reviewer' = 'Owner') {
  const { editor, powerUp: kanban, inside, all } = await openPowerUp<QZ_Kanban_ID>(components, role);
  // Reads what is drawn, leaving out cards that the search has hidden; titles reads the document
  // instead. Comparing the two shows whether the drawing has caught up.
  const shown = () =>
    all('.kanban-cards').map((list) => [...list.querySelectorAll('article:not([hidden]) h3')].map((each) => each.textContent));
  const titles = () => kanban.document?.columns.map(({ cards }) => cards.map(({ title }) => title));
  /** Changes the board as a co-editor does: without an undo step. */
  const fromPeer = (change: (board: KanbanBoard) => unknown) => {
    // The text is decoded, changed and written back whole, so the board meets it like any data
    // that arrives from outside.
    const board = kanban.readText(kanban.kanbanData) as KanbanBoard;
    change(board);
    kanban.kanbanData = encodeDocument(board);
  };
  return { editor, kanban, inside, all, shown, titles, fromPeer };
}

/**
 * If the card is missing, the title goes onto a throwaway object and the board stays as it was.
 */
const retitle = (id: string, title: string) => (board: KanbanBoard) => Object.assign(findCard(board, id)?.card ?? {}, { title });

test('a double click enters, each change inside is one undo step that Ctrl+Z there takes back, and a press beside it leaves', async () => {
  const { editor, kanban, inside, shown, titles } = await open();
  await userEvent.dblClick(kanban.element, { position: { x: 60, y: 30 } });
  await inside.getByRole('button', { name: 'Add card' }).last().click();
  // Enter stores a card and leaves the field open for the next; Escape drops the third text. That
  // makes two steps of undo, not three.
  await userEvent.keyboard('First{Enter}Second{Enter}Dropped{Escape}');
  await expect.poll(() => titles()?.[1]).toEqual(['Card c', 'First', 'Second']);
  expect(editor.page?.undo).toHaveLength(2);
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.poll(() => shown()[1]).toEqual(['Card c', 'First']);
  // Redo brings the second card back. Ctrl+- must still reach the editor from inside the board,
  // and zooms it from 1 to 0.9.
  await userEvent.keyboard('{Control>}y{/Control}{Control>}-{/Control}');
  await expect.poll(() => [shown()[1]?.length, editor.SCALE]).toEqual([3, 0.9]);
  expect(editor.page?.undo).toHaveLength(2);
  await userEvent.click(editor.canvas.holder, { position: { x: 20, y: 20 } });
  // Leaving the board hands the keys back to the editor.
  expect([kanban.presence.isEntered, editor.hasKeys]).toEqual([false, true]);
});

test('over a board that is wider than the window, the view follows the keys only as far as it must', async () => {
  // Nine lists need far more than the 800 pixels that the window gets below, so the focus has to
  // pull the view along.
  const columns = Array.from({ length: 9 }, (_, index) => ({ id: `list${index}`, title: `List ${index}`, cards: [card(`${index}`)] }));
  const { editor, kanban } = await open(stored(encodeDocument({ columns, settings: {} })));
  kanban.width = 2700;
  editor.showBox({ x: 0, y: 0, width: 800, height: 400 });
  editor.zoomTo(1);
  kanban.presence.enter();
  const { holder } = editor.canvas;
  const moves = Array(6).fill('{Alt>}{ArrowRight}{/Alt}');
  // Walks forward by 25 stops and back by 20, then moves what has the focus six times to the
  // right, checking the view after every single key.
  for (const key of [...Array(25).fill('{Tab}'), ...Array(20).fill('{Shift>}{Tab}{/Shift}'), ...moves]) {
    const before = holder.scrollLeft;
    await userEvent.keyboard(key);
    // Without a focused element both edges would be 0.
    const { left = 0, right = 0 } = focusedElement()?.getBoundingClientRect() ?? {};
    const seen = holder.getBoundingClientRect();
    // No further than to the next list, and all of what has the focus shows.
    expect(Math.abs(holder.scrollLeft - before)).toBeLessThan(320);
    // One pixel of tolerance on either side allows for fractions in the measured edges.
    expect([left > seen.left - 1, right < seen.right + 1]).toEqual([true, true]);
  }
});

test('a double click on a title goes in and begins to write it', async () => {
  const { kanban, inside } = await open();
  const around = kanban.element.getBoundingClientRect();
  const { x, y } = inside.getByText('Done').element().getBoundingClientRect();
  // The position counts from the corner of the board, so the title's place in the window is made
  // relative to it, plus 4 pixels to land inside the text.
  await userEvent.dblClick(kanban.element, { position: { x: x - around.x + 4, y: y - around.y + 4 } });
  await userEvent.keyboard('Shipped{Enter}');
  await expect.poll(() => kanban.document?.columns.map(({ title }) => title)).toEqual(['To Do', 'Shipped']);
});

test('a list that is pasted where a card is added becomes as many cards, in one step', async () => {
  const { editor, kanban, inside, titles } = await open();
  await userEvent.dblClick(kanban.element, { position: { x: 60, y: 30 } });
  await inside.getByRole('button', { name: 'Add card' }).last().click();
  // The paste below is sent to whatever has the focus, so the field must have it first.
  await expect.poll(() => focusedElement()?.className).toBe('powerup-writing');
  const clipboardData = new DataTransfer();
  // Mixes bullets, a number, both kinds of line ending and an empty line; the markers and the
  // empty line must not end up in or as cards.
  clipboardData.setData('text/plain', '- First\r\n- Second\n\n3. Third\n');
  // The event is composed so that it can cross the border of a shadow tree on its way up.
  focusedElement()?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, composed: true, cancelable: true }));
  await expect.poll(() => titles()?.[1]).toEqual(['Card c', 'First', 'Second', 'Third']);
  expect(editor.page?.undo).toHaveLength(1);
});

test('a drag on a card moves the card and leads inside, and one on the rest moves the board', async () => {
  const { editor, kanban, inside, titles } = await open();
  const drag = async (title: string, dx: number) => {
    const { x, y } = inside.getByText(title).element().getBoundingClientRect();
    const at = (type: string, clientX: number, buttons = 1) => {
      const event = new PointerEvent(type, { clientX, clientY: y + 5, buttons, bubbles: true, composed: true, cancelable: true });
      // The press goes to the element under the pointer, as a real one would; later moves and the
      // release go to the document, since by then the pointer may be over something else.
      (type === 'pointerdown' ? document.elementFromPoint(clientX, y + 5) : document)?.dispatchEvent(event);
    };
    at('pointerdown', x + 10);
    // Three moves on the way, at a tenth, half and the whole distance, let the drag begin before
    // it arrives.
    for (const part of [0.1, 0.5, 1]) at('pointermove', x + 10 + part * dx);
    at('pointerup', x + 10 + dx, 0);
    await nextFrame();
  };
  const left = kanban.x;
  // 292 is the width that one list adds to the board, so the card lands in the list to the right.
  // The board's own x must not change.
  await drag('Card a', 292);
  await expect.poll(() => [titles()?.[1]?.includes('Card a'), kanban.x, kanban.presence.isEntered]).toEqual([true, left, true]);
  // The first drag has led inside; this press on the page leaves again, so that the next drag
  // takes hold of the board.
  await userEvent.click(editor.canvas.holder, { position: { x: 8, y: 8 } });
  await drag('Kanban board', 40);
  expect(kanban.x).toBe(left + 40);
});

test('whoever has added a card goes on with the cards after a press on the page beside them', async () => {
  const { editor, kanban, inside } = await open();
  await inside.getByRole('button', { name: 'Add card' }).last().click();
  // No Enter follows: the field is still open when the press on the page comes.
  await userEvent.keyboard('New');
  await userEvent.click(editor.canvas.holder, { position: { x: 8, y: 8 } });
  await inside.getByText('Card b').click();
  await expect.element(page.getByRole('dialog')).toBeVisible();
  expect(kanban.presence.isEntered).toBe(true);
});

test('the pencil that shows over a component leads inside', async () => {
  const { kanban } = await open();
  await userEvent.hover(kanban.element, { position: { x: 60, y: 30 } });
  await userEvent.click(kanban.element.querySelector('.qzSelectorInteractIcon button') as Element);
  expect(kanban.presence.isEntered).toBe(true);
});

test('the pencil shows also where the view ends above the component', async () => {
  const { editor, kanban } = await open();
  const { holder } = editor.canvas;
  const topOf = (element: Element) => element.getBoundingClientRect().top;
  // Scrolls until just 10 pixels lie between the upper edge of the view and the board, too little
  // room for much to stand above it.
  holder.scrollTop += topOf(kanban.element) - topOf(holder) - 10;
  await userEvent.hover(kanban.element, { position: { x: 60, y: 30 } });
  expect(topOf(kanban.element.querySelector('.qzSelectorInteractIcon') as Element)).toBeGreaterThanOrEqual(topOf(holder));
});

test('a list is added, named, coloured and deleted, and the board is as wide as its lists', async () => {
  const { editor, kanban, inside, all } = await open();
  editor.showQuickSettings = true;
  kanban.autoSize = false;
  kanban.openEditor();
  await inside.getByRole('button', { name: 'Add list' }).click();
  await userEvent.keyboard('Later{Enter}');
  // Three lists make 924 and two make 632 at the end, so each list accounts for 292. The width
  // follows the lists although autoSize is off.
  await expect.poll(() => [kanban.selectedColumn?.title, kanban.width]).toEqual(['Later', 924]);
  await expect.element(page.getByRole('button', { name: 'List colour', exact: true })).toBeVisible();
  kanban.change('setcolumncolor', { columnId: kanban.selectedColumnId, color: '#112233' });
  await expect.poll(() => all('.kanban-list')[2]?.style.getPropertyValue('--accent')).toBe('#112233');
  await inside.getByRole('button', { name: 'More for To Do' }).click();
  await page.getByRole('menuitem', { name: 'Delete list' }).click();
  // The question names the list and counts its cards, which are both of the sample's first list.
  await page.getByRole('alertdialog', { name: 'Delete "To Do" and its 2 card(s)?' }).getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => [kanban.document?.columns.map(({ title }) => title), kanban.width]).toEqual([['Done', 'Later'], 632]);
});

test('what stands below makes room for new cards, and comes back with them', async () => {
  const below = '<component type="QZ_Rectangle2" eid="r" cid="r" x="60" y="380" w="100" h="40"><settings></settings></component>';
  const { editor, kanban } = await open(stored(encodeDocument(sample())) + below);
  const top = () => editor.page?.getComponentByCID('r')?.y ?? 0;
  // The cards are added without waiting in between, and the check after the loop is not polled:
  // the component below must have moved within the changes themselves.
  for (let count = 0; count < 4; count++) kanban.addCard('todo', 'One more');
  expect(top()).toBeGreaterThan(kanban.y + kanban.height);
  // Taking back every step must restore exactly 380, not merely clear the overlap.
  while (editor.page?.undo.length) QZ_ChangeManager.execUndo();
  expect(top()).toBe(380);
});

test('the search finds titles and descriptions', async () => {
  const { kanban, shown } = await open();
  kanban.openEditor();
  // Capitals check that case is ignored: "CHECK" is found in "About the checkout", which is a
  // description and not a title.
  await userEvent.keyboard('{Control>}f{/Control}CHECK');
  await expect.poll(shown).toEqual([['Card a'], []]);
  // Escape ends the search but must not leave the board as well.
  await userEvent.keyboard('{Escape}');
  await expect.poll(shown).toEqual([['Card a', 'Card b'], ['Card c']]);
  expect(kanban.presence.isEntered).toBe(true);
});

test('undo takes back one’s own change alone', async () => {
  const { kanban, shown, titles, fromPeer } = await open();
  kanban.change('updatecard', { cardId: 'a', card: { title: 'Mine' } });
  fromPeer(retitle('c', 'Theirs'));
  // The co-editor's title is newer than the own change, yet undo below must pass over it and take
  // back 'Mine'.
  await expect.poll(titles).toEqual([['Mine', 'Card b'], ['Theirs']]);
  await expect.poll(shown).toEqual(titles());
  QZ_ChangeManager.execUndo();
  await expect.poll(shown).toEqual([['Card a', 'Card b'], ['Theirs']]);
});

test('what arrives disturbs neither typing nor a drag, and is not lost', async () => {
  const { kanban, inside, all, shown, titles, fromPeer } = await open();
  kanban.openEditor();
  await inside.getByRole('button', { name: 'Add card' }).first().click();
  await userEvent.keyboard('Ha');
  // The new card goes in above the place where somebody is typing, so the open field has to
  // survive a redraw around it.
  fromPeer(({ columns }) => columns[0]?.cards.unshift(card('d')));
  await expect.poll(() => shown()[0]).toContain('Card d');
  // Card d is in the first list, so after the first swap it shows at place 1, then at 0 and so on.
  // Four swaps end in the order of the start.
  for (const place of [1, 0, 1, 0]) {
    fromPeer(({ columns }) => columns.reverse());
    await expect.poll(() => shown()[place]).toContain('Card d');
  }
  // Completes the "Ha" from before: a field that was rebuilt on the way would have lost its
  // beginning or the focus.
  await userEvent.keyboard('lf{Enter}{Escape}');
  await expect.poll(() => titles()?.[0]).toEqual(['Card d', 'Card a', 'Card b', 'Half']);

  // While card a is held over card c, card e arrives above c and pushes it down. The drop must
  // follow c to its new place, so a ends between e and c.
  await pull(all('[data-id=a]')[0], all('[data-id=c]')[0], () => fromPeer(({ columns }) => columns[1]?.cards.unshift(card('e'))));
  await expect.poll(titles).toEqual([
    ['Card d', 'Card b', 'Half'],
    ['Card e', 'Card a', 'Card c'],
  ]);
  await expect.poll(shown).toEqual(titles());
  // Letting go of a dragged card must not count as a click that opens it.
  expect(document.querySelector('dialog')).toBeNull();
});

test('what a dragged card pushes out of sight glides there; of a long list no more than that moves', async () => {
  const columns = [
    { id: 'todo', title: 'To Do', cards: [card('a')] },
    { id: 'done', title: 'Done', cards: Array.from({ length: 40 }, (_, index) => card(`c${index}`)) },
  ];
  // With autoSize off the board keeps its size, so forty cards overflow their list. The property
  // is put in behind the first settings tag of the stored component.
  const fixed = '<settings><property name="autoSize" type="Boolean">false</property>';
  const { kanban, all } = await open(stored(encodeDocument({ columns, settings: {} })).replace('<settings>', fixed));
  kanban.openEditor();
  const list = all('.kanban-cards')[1] as HTMLElement;
  const bottom = list.getBoundingClientRect().bottom;
  // The cards that begin above the lower edge of the list, taken before the drag moves anything.
  const seen = [...list.querySelectorAll('article')].filter((each) => each.getBoundingClientRect().top < bottom);
  const animate = vi.spyOn(Element.prototype, 'animate');
  await pull(all('[data-id=a]')[0], seen[0]);
  // The spy lets the real animations run and notes the element each was called on; those outside
  // the target list are left out.
  const gliding = animate.mock.contexts.filter((each) => list.contains(each as Element));
  animate.mockRestore();
  // If all forty cards fitted, the next check would prove nothing.
  expect(seen.length).toBeLessThan(40);
  expect(gliding).toEqual(seen);
});

/** Drags one element to the upper half of another, which may lie elsewhere after what happens `meanwhile`. */
async function pull(from?: HTMLElement, to?: HTMLElement, meanwhile = () => {}): Promise<void> {
  // Points are 40 pixels in from the left and by default 4 down, which is the upper half of a
  // card. The element is measured on each call, so a target that has moved is found where it now
  // is.
  const point = async (type: string, element?: HTMLElement, down = 4) => {
    const { left = 0, top = 0 } = element?.getBoundingClientRect() ?? {};
    const place = { clientX: left + 40, clientY: top + down };
    (type === 'pointerdown' ? element : document.body)?.dispatchEvent(
      new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'mouse', ...place }),
    );
    // Waits for a frame and a little longer, which gives drawing and gliding time between the
    // steps.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 120)));
  };
  await point('pointerdown', from);
  // Eight pixels down within the same element start the drag before it goes to its target.
  await point('pointermove', from, 12);
  await point('pointermove', to);
  meanwhile();
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 120)));
  // Goes to the target a second time, because `meanwhile` may have shifted it.
  await point('pointermove', to);
  await point('pointerup', to);
}

test('the dialog writes only what was changed, shows what arrives, and steps to the next card', async () => {
  const { kanban, inside, fromPeer } = await open();
  const first = () => findCard(kanban.document as KanbanBoard, 'a')?.card;
  kanban.openEditor();
  await inside.getByRole('article', { name: 'Card a' }).click();
  const dialog = page.getByRole('dialog', { name: 'Card' });
  await dialog.getByText('About the checkout').click();
  await dialog.getByRole('textbox', { name: 'Description' }).fill('See example.com **now**');
  // Title and due date arrive while the description is still being written. Had the dialog saved
  // the whole card, it would have put back the old title and dropped the date.
  fromPeer((board) => Object.assign(findCard(board, 'a')?.card ?? {}, { title: 'Theirs', dueDate: '2026-03-05' }));
  await expect.element(dialog.getByText('Mar 5, 26')).toBeVisible();
  await dialog.getByRole('button', { name: 'Priority' }).click();
  await page.getByText('High').click();
  await dialog.getByRole('button', { name: 'Labels' }).click();
  await page.getByRole('dialog', { name: 'Labels' }).getByLabelText('green').first().click();
  await userEvent.keyboard('{Escape}');
  // The arrows go through the members, and a name that is typed is taken by Enter.
  await dialog.getByRole('button', { name: 'Members' }).click();
  // Enter toggles the member the arrow points at: the first time adds, the same keys again remove,
  // and the list is empty but still there.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => first()?.assignees).toHaveLength(1);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => first()?.assignees).toEqual([]);
  await userEvent.keyboard('ada{Enter}{Escape}');
  await dialog.getByRole('textbox', { name: 'Comment' }).fill('Soon');
  await userEvent.keyboard('{Enter}');
  await expect.poll(first).toMatchObject({
    title: 'Theirs',
    dueDate: '2026-03-05',
    description: 'See example.com **now**',
    priority: 'high',
    labels: [{ color: '#61bd4f', text: '' }],
    assignees: [{ name: 'Ada Byron', email: 'ada@example.com', id: 'ada@example.com' }],
    comments: [{ text: 'Soon', authorEmail: 'ada@example.com' }],
  });
  // A comment by somebody else is shown without a delete button, so exactly one button remains for
  // the two comments.
  fromPeer((board) => findCard(board, 'a')?.card.comments?.push({ id: 'x', text: 'Not yours', authorEmail: 'grace@example.com' }));
  await expect.element(dialog.getByText('Not yours')).toBeVisible();
  expect(dialog.getByRole('button', { name: 'Delete comment' }).elements()).toHaveLength(1);

  // The step leads to card b, which is then the one deleted; the dialog closes with its card.
  await dialog.getByRole('button', { name: 'Next card' }).click();
  await expect.element(dialog.getByRole('textbox', { name: 'Title' })).toHaveValue('Card b');
  await dialog.getByRole('button', { name: 'Delete card' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(findCard(kanban.document as KanbanBoard, 'b')).toBeUndefined();
});

test('in an open card, Ctrl+Z takes back what was done there, and nothing behind it', async () => {
  const { editor, kanban, inside, titles } = await open();
  kanban.openEditor();
  // A step from before the card is opened, which undo inside the dialog must leave alone. The
  // empty `before` puts the card at the end of the list.
  kanban.change('movecard', { id: 'a', listId: kanban.document?.columns[1]?.id ?? '', before: [] });
  const moved = titles();
  await inside.getByRole('article', { name: 'Card a' }).click();
  const dialog = page.getByRole('dialog', { name: 'Card' });
  await dialog.getByRole('button', { name: 'Priority' }).click();
  await page.getByText('High').click();
  const priority = () => findCard(kanban.document as KanbanBoard, 'a')?.card.priority;
  await expect.poll(priority).toBe('high');
  // The focus goes to a button, so that Ctrl+Z is not meant for a text field.
  dialog.getByRole('button', { name: 'Next card' }).element().focus();
  // Two presses for one change: the first takes back the priority, the second finds nothing more
  // that was done in this card.
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect([priority(), titles()]).toEqual([undefined, moved]);
  await userEvent.keyboard('{Escape}');
  await expect.element(dialog).not.toBeInTheDocument();
  // With the dialog closed, the same keys reach the move of the card, and no step is left after
  // it.
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.poll(() => [titles()?.[0]?.includes('Card a'), editor.page?.undo.length]).toEqual([true, 0]);
});

/** Presses Enter in the same moment, before anything is drawn. */
const pressEnter = () => focusedElement()?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));

test('two who write in one name, title or description keep the words of both', async () => {
  const { kanban, inside, fromPeer } = await open();
  kanban.openEditor();
  const { title: name = '' } = kanban.document?.columns[0] ?? {};
  await inside.getByRole('heading', { name }).click();
  await inside.getByRole('textbox').fill(`New: ${name}`);
  // Both start from "To Do": one writes "New: To Do", the other "To Do soon". Enter follows at
  // once, before the arriving title can be drawn, and the result must be "New: To Do soon".
  fromPeer(({ columns }) => Object.assign(columns[0] ?? {}, { title: `${name} soon` }));
  pressEnter();
  await expect.poll(() => kanban.document?.columns[0]?.title).toBe(`New: ${name} soon`);

  await inside.getByRole('article', { name: 'Card a' }).click();
  const dialog = page.getByRole('dialog', { name: 'Card' });
  await dialog.getByText('About the checkout').click();
  await dialog.getByRole('textbox', { name: 'Description' }).fill('All about the checkout');
  fromPeer((board) => Object.assign(findCard(board, 'a')?.card ?? {}, { description: 'About the checkout and the cart' }));
  const title = dialog.getByRole('textbox', { name: 'Title' });
  // Moving the focus to the title ends the writing of the description, which has to be merged with
  // what arrived in the meantime.
  (title.element() as HTMLElement).focus();
  await title.fill('New: Card a');
  fromPeer((board) => Object.assign(findCard(board, 'a')?.card ?? {}, { title: 'Card a again' }));
  pressEnter();
  const written = () => findCard(kanban.document as KanbanBoard, 'a')?.card;
  await expect.poll(written).toMatchObject({ title: 'New: Card a again', description: 'All about the checkout and the cart' });
});

test('a cover of the wrong type is refused; a video plays in its card, which stays closed', async () => {
  const { kanban, inside, all } = await open();
  // Replaces the media library by one that answers at once with the given file.
  const offer = (id: string, type: string) => Object.assign(qz_main, { imageController: { pick: async () => ({ id, type }) } });
  const covered = () => findCard(kanban.document as KanbanBoard, 'a')?.card;
  offer('v.mp4', 'video');
  // Not awaited yet: the call waits for the message to be closed, so awaiting it here would block
  // the test.
  const refused = kanban.openCoverMediaLibrary('image', 'a');
  await page.getByRole('alertdialog', { name: 'Please select a image file' }).getByRole('button').click();
  await refused;
  expect(covered()).not.toHaveProperty('coverType');
  await kanban.openCoverMediaLibrary('video', 'a');
  kanban.openEditor();
  await inside.getByRole('button', { name: 'Play video' }).click();
  await expect
    .poll(() => all('source').map((source) => source.getAttribute('src')))
    .toEqual(Array(2).fill(kanban.getCoverMediaUrl('video', 'v.mp4')));
  // The press on the play button must not open the card around it.
  expect(document.querySelector('dialog')).toBeNull();
  kanban.change('removecardcover', { cardId: 'a' });
  // toStrictEqual also tells a missing key from one that is undefined, so removing the cover has
  // to delete its fields, not blank them.
  await expect.poll(covered).toStrictEqual(sample().columns[0]?.cards[0]);
});

test('a font of the project is used, and pictures wait for it', async () => {
  const { editor, kanban, all } = await open();
  const loading = new EventTarget();
  const file = (await fetch(ownFont)).arrayBuffer();
  // The file is handed over when `end` is dispatched, so the test itself decides how long the font
  // is loading.
  addCustomFamily('own.woff2', () => new Promise((resolve) => loading.addEventListener('end', () => resolve(file))));
  kanban.fontType = 'own.woff2';
  await expect.poll(() => kanban.embedLoaded).toBe(false);
  const width = () => {
    // Measures the text through a range, since the heading's box may be as wide as the card
    // whatever its font.
    const range = document.createRange();
    range.selectNodeContents(all('h3')[0] as Node);
    return range.getBoundingClientRect().width;
  };
  const before = width();
  loading.dispatchEvent(new Event('end'));
  await editor.whenLoaded(60_000);
  // The same words in another font take up another width; more than 2 pixels rules out rounding.
  expect(Math.abs(width() - before)).toBeGreaterThan(2);
});

test('a Reviewer reads cards, and changes none', async () => {
  const { kanban, inside, all } = await open(undefined, 'Reviewer');
  expect(all('button')).toEqual([]);
  await inside.getByRole('article', { name: 'Card b' }).click();
  await expect.element(page.getByText('No description')).toBeVisible();
  expect(document.querySelector('dialog :is(input, aside)')).toBeNull();
  // Goes around the interface: even a direct call must leave the document equal to a fresh sample.
  kanban.change('deletecard', { cardId: 'b' });
  expect(kanban.document).toEqual(sample());
});

// One text cannot be decoded to JSON, the other can but has a string where the columns should be.
test.each(['%7Bbroken', encodeDocument({ columns: 'none' })])(
  'the document %s shows one sentence and is never saved over',
  async (data) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    const { editor, kanban, all } = await open(stored(data));
    expect(all('*').map(({ textContent }) => textContent)).toEqual(['This content cannot be read.']);
    kanban.change('setlistcolor', { color: '#000000' });
    // The stored text stays as it was, character for character, and no undo step is made.
    expect([kanban.kanbanData, editor.page?.undo]).toEqual([data, []]);
  },
);

test('two boards, one of them far away, are recoloured at once and taken back in one step', async () => {
  // The second board has no settings at all and lies 9000 to the right, so the change has to reach
  // a board that is out of view.
  const { editor, kanban } = await open(stored(encodeDocument(sample())) + stored(encodeDocument({ columns: [] }), 'far', 9000));
  editor.showQuickSettings = true;
  const far = editor.page?.getComponentByCID('far') as unknown as QZ_Kanban_ID;
  const colors = () => [kanban, far].map(({ document }) => document?.settings.listColor);
  editor.selectItems([kanban, far]);
  const listBackground = page.getByRole('button', { name: 'List background' });
  // Waits until the button lies within the window, so that the click can reach it.
  await expect.poll(() => listBackground.element().getBoundingClientRect().right).toBeLessThan(innerWidth);
  await listBackground.click();
  await page.getByRole('textbox', { name: 'Colour code' }).fill('#abcdef');
  await userEvent.keyboard('{Enter}');
  await expect.poll(colors).toEqual(['#abcdef', '#abcdef']);
  // One step for both boards: a single undo then clears the two colours together.
  expect(editor.page?.undo).toHaveLength(1);
  QZ_ChangeManager.execUndo();
  expect(colors()).toEqual([undefined, undefined]);
});

test('the board fits its content in the step that changes it, and comes back after deleting and undo', async () => {
  const { editor, kanban, all } = await open();
  const { height } = kanban;
  kanban.change('addcard', { columnId: 'todo', title: 'One more' });
  // Not polled: the height must be right as soon as change returns, so that content and size share
  // one undo step.
  expect(kanban.height).toBeGreaterThan(height);
  QZ_ChangeManager.execUndo();
  expect(kanban.height).toBe(height);
  // Assigned directly instead of through change; the new font has to load first, so the height is
  // polled here.
  Object.assign(kanban, { fontType: 'lato', fontSize: 30 });
  await expect.poll(() => getComputedStyle(all('h3')[0] as Element).fontFamily).toContain('Lato');
  await expect.poll(() => kanban.height).toBeGreaterThan(height + 40);

  editor.selectItems([kanban]);
  editor.editManager.deleteComponent();
  expect(document.querySelector('article')).toBeNull();
  // Lets a frame pass between deleting and undo, so that the board really has to come back rather
  // than just stay.
  await new Promise(requestAnimationFrame);
  QZ_ChangeManager.execUndo();
  // Exactly three cards: the board is drawn again, and not twice.
  await expect.poll(() => document.querySelectorAll('article').length).toBe(3);
});

// The first answer carries no ids and still becomes a board. The other two, a text that is not
// JSON and an object in place of a text, must leave the cards as they were and make no undo step.
test.each([
  ['{"columns":[{"title":"Ideas","cards":[{"title":"One"}]}],"settings":{"boardTitle":"Plan"}}', [['One']], 'Plan'],
  ['not JSON', undefined, ''],
  [{ events: [] }, undefined, ''],
])('the AI’s answer %j', async (generatedtext, cards, title) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { editor, kanban, shown } = await open();
  const before = shown();
  kanban.sendGenText({ data: { generatedtext } });
  await expect.poll(shown).toEqual(cards ?? before);
  expect([kanban.tempTitle, editor.page?.undo.length]).toEqual([title, cards ? 1 : 0]);
});

test('from afar dots stand for icons, and everything keeps its place', async () => {
  const { editor, kanban, all } = await open();
  const isShown = () => all('svg').some((icon) => icon.checkVisibility());
  const leftOf = (element: Element) => element.getBoundingClientRect().left;
  const places = () =>
    all('article, h2, h3, button, .qz-tag').map((element) => Math.round((leftOf(element) - leftOf(kanban.element)) / editor.SCALE));
  const before = [places(), kanban.height];
  editor.zoomTo(0.15);
  await expect.poll(isShown).toBe(false);
  expect([places(), kanban.height]).toEqual(before);
  editor.zoomTo(1);
  await expect.poll(isShown).toBe(true);
});

test('far from the view a board has the height that the cards of several people need together', async () => {
  const far = stored(encodeDocument(sample()), 'far', 30_000);
  const { editor, kanban } = await open(stored(encodeDocument(sample())) + far);
  const board = editor.page?.getComponentByCID('far') as QZ_Kanban_ID;
  const more = sample();
  more.columns[0]?.cards.push(card('d'), card('e'), card('f'));
  kanban.kanbanData = encodeDocument(more);
  // Both boards get the same text, so the near one, which is drawn, serves as the measure for the
  // far one, which is not.
  board.kanbanData = encodeDocument(more);
  await expect.poll(() => [board.height === kanban.height, board.height > 300, board.isDrawn]).toEqual([true, true, false]);
  // The size that somebody found for less arrives after it.
  board.e2xml.setProperty('esize', { width: 632, height: 250 });
  // The stored height of 250 was right for fewer cards; the board has to return to what its
  // present cards need.
  await expect.poll(() => board.height).toBe(kanban.height);
});
