import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import '#styles/index.css';
import { setCookie } from '#common/utils/cookies.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { pasteFitsInFrame } from '#editor/canvas/edit/paste-place.ts';
import { placeInHand } from '#editor/canvas/input/drawing.ts';
import { selectableItems } from '#editor/canvas/selection/selection.ts';
import { writeAddress } from '#editor/canvas/view/address.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { nextFrame } from '#editor/testing/canvas-at-hand.ts';
import { openTestBoard, storedNote } from '../testing/openTestBoard.ts';

const near = (value: number) => expect.closeTo(value, -0.7);

beforeEach(async () => {
  setCookie('pinquicktoolbar', 'false');
  await screen.viewport(1200, 800);
});

test('a board opens on what was drawn, also at negative places, and later as it was left', async () => {
  const notes = storedNote('a', -3000, -2000);
  const { editor, page } = await openTestBoard(notes);
  // In the middle of what the tools leave free.
  expect(editor.viewCenter).toEqual({ x: near(-2910), y: near(-1910 + 32) });
  editor.zoomTo(2);
  editor.centerOn({ x: -20_000, y: 30_000 });
  await editor.viewPage(page, true, true);
  expect(editor.viewCenter).toEqual({ x: near(-20_000), y: near(30_000) });
  editor.viewportStateController.save();
  const { editor: again } = await openTestBoard(notes, '', 'Owner', true);
  expect([again.SCALE, again.viewCenter]).toEqual([2, { x: near(-20_000), y: near(30_000) }]);
});

test('the last of ten thousand rows can be read and drawn on, also enlarged', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 390_000));
  editor.zoomTo(3);
  editor.centerOn({ x: 90, y: 390_090 });
  expect(editor.viewCenter).toEqual({ x: near(90), y: near(390_090) });
  (await editor.use('drawController'))?.showDrawMode();
  const { clientX, clientY } = editor.canvas.toWindow({ x: 90, y: 390_090 }, 3);
  expect(document.elementFromPoint(clientX, clientY)?.className).toBe('editor-sketch');
});

test.each([
  ['gone,b', '/items/', false],
  ['gone', '/items/gone', true],
])('the address with the items %s', async (items, part, isKept) => {
  writeAddress({ items });
  onTestFinished(() => writeAddress({ items: null }));
  const { editor } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 4000, 0));
  expect(location.hash.includes(part)).toBe(isKept);
  await expect.poll(() => Math.abs(editor.viewCenter.x - (isKept ? 2090 : 4090))).toBeLessThan(10);
});

test('two fingers zoom around what lies between them; the page is laid out when one lifts, and a third changes nothing', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const { holder } = editor.canvas;
  const touch = (type: string, ...fingers: number[]) => {
    const touches = fingers.map((clientX, identifier) => new Touch({ identifier, target: holder, clientX, clientY: 400 }));
    holder.dispatchEvent(new TouchEvent(type, { touches, bubbles: true, cancelable: true }));
  };
  const held = editor.canvas.toPage({ clientX: 550, clientY: 400 }, 1);
  touch('touchstart', 500, 600);
  touch('touchmove', 500, 700, 900);
  touch('touchend', 500, 700);
  await nextFrame();
  const during = editor.getComponentById('a')?.element.getBoundingClientRect();
  expect([editor.SCALE, during?.width]).toEqual([1, 360]);
  touch('touchend', 500);
  expect([editor.SCALE, editor.canvas.toPage({ clientX: 600, clientY: 400 }, 2)]).toEqual([2, { x: near(held.x), y: near(held.y) }]);
  expect(editor.getComponentById('a')?.element.getBoundingClientRect().left).toEqual(near(during?.left ?? 0));
});

test('over a frame the wheel zooms the board by a tenth a notch, and Ctrl+S is not the browser’s', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const frame = Object.assign(document.createElement('iframe'), { srcdoc: 'Inside' });
  await new Promise((onload) => editor.canvas.pages.append(Object.assign(frame, { onload })));
  const isLeft = (event: Event) => frame.contentDocument?.body.dispatchEvent(event);
  const init = { ctrlKey: true, bubbles: true, cancelable: true };
  const events = [
    new WheelEvent('wheel', { ...init, deltaY: 100 }),
    ...['s', 'b'].map((key) => new KeyboardEvent('keydown', { ...init, key })),
  ];
  expect([events.map(isLeft), editor.SCALE]).toEqual([[false, false, true], 0.9]);
});

test('no key scrolls to the end of the canvas, where nothing is drawn', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const before = editor.viewCenter;
  document.getElementById('qzclipboard')?.focus();
  for (const key of ['{Home}', '{End}', '{Control>}{End}{/Control}']) {
    await userEvent.keyboard(key);
    await nextFrame();
    await nextFrame();
    expect(editor.viewCenter).toEqual(before);
  }
});

test('a copy has the root of boards, and lands beside its original or, far from it, in the view', async () => {
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0));
  editor.selectAll();
  editor.editManager.copyComponent();
  expect(editor.editManager.copied).toMatch(/^<mindcovecopy from="\w+">/);
  await editor.editManager.pasteComponent();
  editor.centerOn({ x: 8090, y: 90 });
  await editor.editManager.pasteComponent();
  await editor.editManager.pasteComponent(true);
  expect(page.childComponents.data.map(({ x }) => x)).toEqual([0, 10, near(8000), 0]);
});

test.each(['duplicateComponent', 'pasteComponent'] as const)('a copy of a note leaves its comment in sight, by %s', async (command) => {
  const comment = '<component type="QZ_CommentComp" eid="c" cid="c" x="120" y="-20" w="40" h="40"></component>';
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0) + comment);
  editor.centerOn({ x: 90, y: 90 });
  for (let count = 0; count < 3; count++) {
    editor.selectItems([editor.getComponentById('a') as never]);
    if (command === 'pasteComponent') editor.editManager.copyComponent();
    await editor.editManager[command]();
  }
  const [note, mark, ...copies] = page.childComponents.data as [QZ_Component, QZ_Component, ...QZ_Component[]];
  const taken = [note, mark];
  for (const copy of copies) {
    expect(taken.some((each) => areOverlapping(each, copy))).toBe(false);
    taken.push(copy);
  }
  expect(copies).toHaveLength(3);
});

/** What is copied on a board of these components that is not the one which a test opens next. */
async function copyElsewhere(components: string): Promise<string> {
  const { editor } = await openTestBoard(components);
  Object.assign(editor.projectObj ?? {}, { id: 'elsewhere' });
  editor.selectAll();
  editor.editManager.copyComponent();
  return editor.editManager.copied;
}

test('a copy from another board shows whole', async () => {
  const copied = await copyElsewhere(storedNote('a', 0, 0));
  const { editor: other } = await openTestBoard();
  other.centerOn({ x: 90 + other.areaAround(0).width / 2, y: 0 });
  await other.editManager.pasteComponent(false, copied);
  const { x } = other.selectedItems[0] as unknown as { x: number };
  expect(x).toBeGreaterThan(90);
});

test('a copy from another board covers nothing while there is room in sight', async () => {
  const copied = await copyElsewhere(storedNote('a', 9000, 9000));
  const { editor: other } = await openTestBoard(storedNote('b', 0, 0));
  other.centerOn({ x: 90, y: 90 });
  await other.editManager.pasteComponent(false, copied);
  const [present, pasted] = other.page?.childComponents.data ?? [];
  expect(pasted && present && areOverlapping(pasted, present)).toBe(false);
  expect(pasted && areOverlapping(pasted, other.areaAround(0))).toBe(true);
});

test.each([
  ['where it lay', storedNote('b', 0, 0)],
  ['where its twin stands, as on the duplicate of a board', storedNote('a', 20, 20)],
  ['in a view that is full', '<component type="QZ_Rectangle2" eid="b" cid="b" x="-3000" y="-3000" w="6000" h="6000"></component>'],
])('a copy from another board covers nothing that stands there: %s', async (_where, present) => {
  const copied = await copyElsewhere(storedNote('a', 20, 20));
  const { editor: other } = await openTestBoard(present);
  other.centerOn({ x: 90, y: 90 });
  await other.editManager.pasteComponent(false, copied);
  const [there, pasted] = other.page?.childComponents.data ?? [];
  expect(pasted && there && areOverlapping(pasted, there)).toBe(false);
  expect(pasted && areOverlapping(pasted, other.areaAround(0))).toBe(true);
});

test('an undo leads back to where it undoes', async () => {
  const section = '<component type="QZ_Section" eid="s" cid="s" x="0" y="0" w="1100" h="700"></component>';
  const { editor, page } = await openTestBoard(section + storedNote('a', 9000, 9000));
  const shown = () => page.childComponents.data.flatMap((each) => (areOverlapping(each, editor.areaAround(0)) ? each.eid : []));
  editor.zoomTo(1);
  editor.centerOn({ x: 550, y: 350 });
  const before = editor.viewCenter;
  editor.selectItems([editor.getComponentById('s') as never]);
  await editor.editManager.duplicateComponent();
  expect(editor.viewCenter.x).toBeGreaterThan(before.x + 500);
  QZ_ChangeManager.execUndo();
  expect(editor.viewCenter).toEqual({ x: near(before.x), y: near(before.y) });
  const note = editor.getComponentById('a') as QZ_Component;
  QZ_ChangeManager.edit([note], () => note.moveBy(10, 0));
  for (const step of [QZ_ChangeManager.execUndo, QZ_ChangeManager.execRedo]) {
    editor.centerOn(before);
    step();
    expect(shown()).toEqual(['a']);
  }
});

test('copies of a design stand in a row, also a further one of the first', async () => {
  const { editor, page } = await openTestBoard('<component type="QZ_Design_ID" eid="d" cid="d" x="0" y="0" w="500" h="500"></component>');
  editor.selectAll();
  for (let count = 0; count < 2; count++) await editor.editManager.duplicateComponent();
  editor.selectItems([editor.getComponentById('d') as never]);
  await editor.editManager.duplicateComponent();
  expect(page.childComponents.data.map(({ x, y }) => [x, y])).toEqual([0, 540, 1080, 1620].map((x) => [x, 0]));
});

test('the copy of a section is selected as one, with all that lies in it', async () => {
  const section = '<component type="QZ_Section" eid="s" cid="s" x="0" y="0" w="640" h="420"></component>';
  const { editor, page } = await openTestBoard(section + storedNote('a', 20, 80) + storedNote('b', 300, 80) + storedNote('c', 900, 80));
  editor.selectItems([editor.getComponentById('s') as never, editor.getComponentById('c') as never]);
  await editor.editManager.duplicateComponent();
  const { data } = page.childComponents;
  expect(data.filter((each) => editor.selectedItems.includes(each)).map(({ NAME, x }) => [NAME, x])).toEqual([
    ['QZ_Section', 1120],
    ['QZ_Note2', 2020],
  ]);
  expect(data).toHaveLength(8);
});

test('the tools have room in half a window', async () => {
  await screen.viewport(440, 600);
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const canvas = editor.canvas.holder.getBoundingClientRect();
  const tools = [...document.querySelectorAll('#qzBoardToolbar > button')].map((tool) => tool.getBoundingClientRect());
  expect(tools.length).toBeGreaterThan(6);
  expect(tools.filter(({ left, right }) => left < canvas.left || right > canvas.right)).toEqual([]);
});

test('what the menu pastes lies where the menu was opened', async () => {
  const { editor, page } = await openTestBoard(storedNote('a', 0, 0));
  editor.selectAll();
  editor.editManager.copyComponent();
  const place = { x: 300, y: 400 };
  const at = { ...editor.canvas.toWindow(place, 1), bubbles: true, cancelable: true };
  editor.canvas.pages.dispatchEvent(new MouseEvent('contextmenu', at));
  await screen.getByRole('menuitem', { name: 'Paste Ctrl+V' }).click();
  await expect
    .poll(() => page.childComponents.data.map(({ x, y }) => [x, y]))
    .toEqual([
      [0, 0],
      [near(place.x - 90), near(place.y - 90)],
    ]);
  // Under a button the same menu was opened at no place of the page: the copy comes beside its original.
  await screen.getByRole('toolbar', { name: 'Quick settings' }).getByRole('button', { name: 'More', exact: true }).click();
  await screen.getByRole('menuitem', { name: 'Paste Ctrl+V' }).click();
  await expect.poll(() => page.childComponents.data.slice(2).map(({ x, y }) => [x, y])).toEqual([[10, 10]]);
});

test('the menu key opens the menu at the selection, and Escape leads back from the tools', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  editor.selectAll();
  document.getElementById('qzclipboard')?.focus();
  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  const menu = (await screen.getByRole('menu').findElement()).getBoundingClientRect();
  const note = editor.getComponentById('a')?.element.getBoundingClientRect() as DOMRect;
  expect(areOverlapping(menu, note)).toBe(true);
  await userEvent.keyboard('{Escape}{Escape}{Tab}');
  expect(document.activeElement?.id).toBe('qzModeBtn');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.activeElement?.id).toBe('qzclipboard');
});

test('Tab goes from what is selected to its toolbar, whatever buttons a poll has on the board', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 200, 0));
  const onPage = document.createElement('button');
  editor.getComponentById('b')?.element.append(onPage);
  document.getElementById('qzclipboard')?.focus();
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}{Tab}');
  const toolbar = screen.getByRole('toolbar', { name: 'Quick settings' }).element();
  expect(document.activeElement).toBe(toolbar.querySelector('button'));
  await userEvent.keyboard('{Escape}{Escape}{Tab}');
  expect(document.activeElement).toBe(onPage);
});

test('once the view has followed Tab to the next note, the quick toolbar is whole', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const { holder } = editor.canvas;
  editor.centerOn({ x: 370 - holder.clientWidth / 2, y: 90 });
  editor.selectAll();
  await userEvent.keyboard('!{Tab}Next{Escape}');
  await expect.poll(() => editor.viewCenter.x).toBeGreaterThan(100);
  const { left, right } = holder.getBoundingClientRect();
  const bar = () => editor.lastQuickSetting?.element.getBoundingClientRect() as DOMRect;
  await nextFrame();
  await expect.poll(() => bar().left).toBeGreaterThanOrEqual(left);
  expect(bar().right).toBeLessThanOrEqual(right);
});

test.each([
  ['as large as the frame', [{ eid: 'a', x: 5, y: 5, width: 100, height: 50 }], true],
  [
    'one unit wider together',
    [
      { eid: 'a', x: 0, y: 0, width: 10, height: 10 },
      { eid: 'b', x: 91, y: 0, width: 10, height: 10 },
    ],
    false,
  ],
  ['the frame itself', [{ eid: 'frame', x: 0, y: 0, width: 100, height: 50 }], false],
  ['nothing', [], false],
])('copies that are %s', (_what, copies, fit) => {
  expect(pasteFitsInFrame(copies as never, { eid: 'frame', width: 100, height: 50 } as never) !== null).toBe(fit);
});

test('the quick toolbar leaves the headings free of a Kanban board that fills the view', async () => {
  const { editor } = await openTestBoard();
  const kanban = await editor.invokeComponent('QZ_Kanban_ID', 'new', 5000, 5000, {
    values: { autoSize: false, esize: { width: 924, height: 1500 } },
  });
  editor.centerOn({ x: 5462, y: 5390 });
  await nextFrame();
  const bar = screen.getByRole('toolbar', { name: 'Quick settings' });
  await expect.element(bar).toBeVisible();
  const heading = screen.getByText('To Do', { exact: true }).element().getBoundingClientRect();
  const tools = screen.getByRole('toolbar', { name: 'Board tools' }).element().getBoundingClientRect();
  expect([kanban?.onPage !== null, heading.top > 0]).toEqual([true, true]);
  await expect.poll(() => bar.element().getBoundingClientRect().top > heading.bottom + 100).toBe(true);
  expect(bar.element().getBoundingClientRect().bottom).toBeLessThanOrEqual(tools.top);
});

test('the full panel opens on request; the pinned toolbar spans the board, also in the next window', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  editor.selectAll();
  expect(editor.lastSetting).toBeNull();
  await screen.getByRole('button', { name: 'Advanced settings' }).click();
  await expect.element(screen.getByRole('complementary', { name: 'Properties' })).toBeVisible();
  await screen.getByRole('button', { name: 'More', exact: true }).click();
  await screen.getByRole('menuitem', { name: 'Pin QuickSettings' }).click();

  const { editor: again } = await openTestBoard(storedNote('a', 0, 0), '', 'Owner', true);
  again.selectAll();
  again.centerOn({ x: 5000, y: 5000 });
  await nextFrame();
  const { left, top, width } = again.canvas.holder.getBoundingClientRect();
  expect(again.lastQuickSetting?.element.getBoundingClientRect()).toMatchObject({ left, top, width });
  await screen.getByRole('button', { name: 'Unpin' }).click();
  expect(again.pinQuickToolBar).toBe(false);
});

test('what is locked is unlocked by its keys without the full panel, and by its menu', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  await userEvent.keyboard('{Control>}al{/Control}');
  await expect.poll(() => selectableItems(editor)).toEqual([]);
  await userEvent.click(editor.getComponentById('a')?.element as Element);
  await expect.element(screen.getByRole('button', { name: 'Un-Lock' })).toBeVisible();
  await userEvent.keyboard('{Control>}{Shift>}l{/Shift}{/Control}');
  expect(selectableItems(editor)).toHaveLength(1);

  await userEvent.keyboard('{Control>}al{/Control}');
  await expect.poll(() => selectableItems(editor)).toEqual([]);
  await userEvent.click(editor.getComponentById('a')?.element as Element, { button: 'right' });
  await userEvent.click(screen.getByRole('menuitem', { name: 'Un-Lock', exact: true }));
  expect(selectableItems(editor)).toHaveLength(1);
});

test('a board is saved when its window is hidden; no timer writes a file', async () => {
  const { editor, pages } = await openTestBoard();
  await editor.createComponent('QZ_Rhombus', 0, 0);
  qz_main.FILEMODE = true;
  const used = vi.spyOn(editor, 'use');
  editor.autoSaveRevisionFunc();
  expect(used).not.toHaveBeenCalled();
  editor.autoSaveFunc();
  await editor.saving;
  expect(pages.board).not.toContain('QZ_Rhombus');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  hidden.mockRestore();
  await expect.poll(() => [pages.board?.includes('QZ_Rhombus'), QZ_ChangeManager.getCHANGED()]).toEqual([true, false]);
});

test.each([
  [14, 'AI is still generating on this board. If you leave now, the result will be lost.'],
  [15, ''],
])('an AI job that began %i minutes ago', async (minutes, warning) => {
  const { editor } = await openTestBoard();
  editor.genPending.set('a', Date.now() - minutes * 60_000);
  expect(editor.leaveWarning()).toBe(warning);
});

test('a block goes right of what is in sight; without room, right of all in its rows', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const list = await editor.use('componentList');
  expect(list?.getFinalOffsets(200, 200)).toEqual({ offsetXPos: 330, offsetYPos: 0 });
  expect(list?.getFinalOffsets(3000, 3000).offsetXPos).toBe(330);
  await expect.poll(() => Math.round(editor.viewCenter.x)).toBe(330 + 1500);
});

test('the view gets to its goal also when a side opens on the way there', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const { holder } = editor.canvas;
  await nextFrame();
  const goal = Math.round(holder.scrollLeft + 1500);
  editor.centerOn({ x: editor.viewCenter.x + 1500, y: editor.viewCenter.y }, 'smooth');
  await expect.poll(() => holder.scrollLeft).toBeGreaterThan(goal - 1400);
  holder.style.marginRight = '200px';
  await expect.poll(() => Math.round(holder.scrollLeft)).toBe(goal);
});

test('what is added does not come to lie under the timer', async () => {
  const { editor } = await openTestBoard();
  const timer = Object.assign(document.createElement('div'), { id: 'qzTimerWidget' });
  const { left, top, width, height } = editor.canvas.holder.getBoundingClientRect();
  timer.style.cssText = `position:fixed;left:${left + width / 2 - 50}px;top:${top + height / 2 - 50}px;width:100px;height:60px`;
  document.body.append(timer);
  onTestFinished(() => timer.remove());
  await editor.addIdeaComp('QZ_Note2');
  const note = editor.page?.childComponents.data[0]?.element.getBoundingClientRect() as DOMRect;
  expect(areOverlapping(note, timer.getBoundingClientRect())).toBe(false);
});

test('what has no room in sight is placed beside it, and comes into view', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  const list = await editor.use('componentList');
  const component = await editor.newComponent('QZ_Rectangle2');
  if (!component) throw new Error('No rectangle');
  component.esize = { width: 1000, height: 500 };
  list?.place({ components: [component], add: (x, y) => editor.placeComponent(component, { x, y }) });
  const [note] = editor.page?.childComponents.data ?? [];
  expect(note && areOverlapping(note, component)).toBe(false);
  await expect.poll(() => Math.hypot(editor.viewCenter.x - component.x - 500, editor.viewCenter.y - component.y - 250)).toBeLessThan(100);
});

test('a note put down at the edge of a section comes in whole, one that is mostly outside stays where it is', async () => {
  const section = '<component type="QZ_Section" eid="s" cid="s" x="0" y="0" w="640" h="420"></component>';
  const { editor } = await openTestBoard(section);
  const note = (await editor.newComponent('QZ_Note2')) as QZ_Component;
  const placeAt = (x: number, y: number) => placeInHand(editor, note, editor.canvas.toWindow({ x, y }, editor.SCALE));
  const { width, height } = note;
  expect(placeAt(300, 400)).toEqual({ x: 300 - width / 2, y: 420 - height });
  expect(placeAt(300, 440)).toEqual({ x: 300 - width / 2, y: 440 - height / 2 });
});

test('a click on the box of a check box ticks it, one on its words selects it', async () => {
  const { editor } = await openTestBoard();
  const task = (await editor.createComponent('QZ_CheckBox2', 5000, 5000)) as QZ_Component & { selected: boolean };
  const wasTicked = task.selected;
  await userEvent.click(task.element, { position: { x: 9, y: 12 } });
  expect([task.selected, editor.selectedItems]).toEqual([!wasTicked, [task]]);
  await userEvent.click(task.element, { position: { x: task.width - 10, y: 10 } });
  expect(task.selected).toBe(!wasTicked);
  QZ_ChangeManager.execUndo();
  expect(task.selected).toBe(wasTicked);
});

test('Enter leaves the note in hand on the board, ready to be written in', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  await editor.drawThisComp('QZ_Note2');
  editor.canvas.holder.querySelector<HTMLElement>('#qzclipboard')?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => editor.page?.childComponents.size()).toBe(2);
  await userEvent.keyboard('Pack');
  expect(editor.page?.childComponents.data[1]?.element.textContent).toContain('Pack');
});

test('the closest component is measured by its corner, and of two the earlier one', async () => {
  const { editor } = await openTestBoard(storedNote('a', -100, 0) + storedNote('b', 100, 0));
  expect([0, 1].map((x) => editor.findComponentClosestTo(x, 0)?.component.eid)).toEqual(['a', 'b']);
});

test('a reviewer has neither tools nor the board’s menu', async () => {
  await openTestBoard('', '', 'Reviewer');
  await nextFrame();
  expect([document.querySelector('#qzBoardToolbar'), document.querySelector('button.board-title')]).toEqual([null, null]);
});

test('what is selected stays so when the menu of the board opens, from which the AI writes into it', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0));
  editor.selectItems([editor.getComponentById('a') as never]);
  await nextFrame();
  await userEvent.click(document.querySelector('button.board-title') as Element);
  await expect.element(screen.getByRole('menu')).toBeVisible();
  expect([editor.selectedItems.length, editor.lastQuickSetting]).toEqual([1, null]);
});

test.each([
  ['a', 'note'],
  ['s', 'section'],
])('a note that is dragged (%s, its %s) shows above the notes of another section, also before it is dropped there', async (dragged) => {
  const section = (id: string, x: number) =>
    `<component type="QZ_Section" eid="${id}" cid="${id}" x="${x}" y="0" w="300" h="300"></component>`;
  const { editor } = await openTestBoard(section('s', 0) + storedNote('a', 50, 80) + section('t', 320) + storedNote('b', 370, 80));
  const at = (x: number) => editor.canvas.toWindow({ x, y: 170 }, editor.SCALE);
  const shown = () => {
    const { clientX, clientY } = at(480);
    const elements = document.elementsFromPoint(clientX, clientY).flatMap((element) => element.closest('.qzWFCompCls') ?? []);
    return elements[0]?.id;
  };
  editor.selectItems([editor.getComponentById(dragged) as QZ_Component]);
  const gesture = editor.startMoving(at(140));
  expect(shown()).toBe('b');
  gesture.move(new PointerEvent('pointermove', at(480)));
  await nextFrame();
  expect(shown()).toBe('a');
  gesture.cancel();
  await nextFrame();
  expect(shown()).toBe('b');
});

test('a note shows around the pointer before a click puts it there', async () => {
  const { editor, page } = await openTestBoard();
  await editor.drawThisComp('QZ_Note2');
  const { holder, pages } = editor.canvas;
  const send = (type: string) =>
    holder.dispatchEvent(new PointerEvent(type, { clientX: 300, clientY: 200, bubbles: true, buttons: type === 'pointerdown' ? 1 : 0 }));
  send('pointermove');
  await expect.poll(() => pages.querySelectorAll('[data-in-hand]').length).toBe(1);
  for (const type of ['pointerdown', 'pointerup']) send(type);
  const { x, y } = editor.canvas.toPage({ clientX: 300, clientY: 200 }, editor.SCALE);
  expect(page.childComponents.data.map((note) => [note.x + 75, note.y + 75])).toEqual([[near(x), near(y)]]);
  expect(pages.querySelectorAll('[data-in-hand]').length).toBe(0);
});

test('in play mode, and for who only looks, a click ticks a check box on the screen alone', async () => {
  const stored = '<component type="QZ_CheckBox2" eid="a" cid="a" x="5000" y="5000" w="140" h="24"><settings></settings></component>';
  for (const role of ['Owner', 'Reviewer'] as const) {
    const { editor, page } = await openTestBoard(stored, '', role);
    const [task] = page.childComponents.data as (QZ_Component & { selected: boolean; isTicked: boolean })[];
    if (!task) throw new Error('No check box');
    editor.enterPlayMode();
    editor.centerOn({ x: 5070, y: 5012 });
    await userEvent.click(task.element);
    expect([task.isTicked, task.selected]).toEqual([false, true]);
    editor.exitPlayMode();
    expect(task.isTicked).toBe(role === 'Owner');
  }
});

test('after Play one is where one was', async () => {
  const { editor } = await openTestBoard(storedNote('a', 0, 0) + storedNote('b', 4000, 3000));
  editor.zoomTo(0.8);
  editor.centerOn({ x: 300, y: 200 });
  const { view } = editor.viewportStateController;
  editor.enterPlayMode();
  editor.zoomTo(1.5);
  editor.centerOn({ x: 4000, y: 3000 });
  editor.exitPlayMode();
  expect(editor.viewportStateController.view).toEqual(view.map(near));
});
