/*
 * Drives the journey map in a browser, from clicks and typing down to the stored text, and checks
 * a few pure functions on the way. Journeys are built with the change functions of the contract,
 * then stored as text in a component and opened in an editor, so that reading and writing are part
 * of what is tested. Undo, what others change at the same time and the exported picture get tests
 * of their own. Some tests look into the drawer of kept words, which they share, so each of these
 * has to leave it empty.
 */
import '#styles/index.css';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { keptHere } from '#common/kept/drawer.ts';
import { followTyping, keepTyped, throwAway } from '#common/kept/typing.ts';
import {
  cellMarkup,
  firstLook,
  getContrastYIQ,
  type Journey,
  type JourneyCell,
  type JourneySection,
  journeyChanges,
  journeyForm,
  levelOf,
  newJourney,
} from '#contract/powerups/journey.ts';
import { firstLevels } from '#contract/powerups/journey-steps.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { SheetStage } from '#editor/canvas/sheets/SheetStage.ts';
import { pageSheet } from '#editor/canvas/sheets/sheets.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { mergeProperty } from '#editor/model/sharing/merge.ts';
import { openPowerUp, storedPowerUp } from '#editor/testing/open-power-up.ts';
import { takeFromOthers } from '#editor/testing/others-change.ts';
import { drawCurve } from './graph-line.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

/**
 * Section fields that are given win over the defaults, and a section without a name is called
 * after its type: mapOf(2, { type: 'text' }) has two stages and a section named text.
 */
function mapOf(count: number, ...sections: Partial<JourneySection>[]): Journey {
  const map = newJourney();
  for (let index = 0; index < count; index++) journeyChanges.addstage(map);
  for (const section of sections)
    journeyChanges.addsection(map, { section: { type: 'text', name: section.type, ...section } as JourneySection });
  return map;
}

async function open(map: Journey | string, role?: 'Reviewer') {
  const text = typeof map === 'string' ? map : journeyForm.write(map);
  // The text goes into a stored component as the value of a property, so its quotes are written as
  // entities.
  const stored = storedPowerUp('QZ_CustomerJourney_ID', 'cjmtext', text.replaceAll('"', '&quot;'));
  const opened = await openPowerUp<QZ_CustomerJourney_ID>(stored, role);
  return { ...opened, map: opened.powerUp, shown: () => opened.powerUp.document as Journey };
}

const names = ({ stages }: Journey) => stages.map(({ stage }) => stage).join(' ');

test('an empty map grows by stages; each is one step to undo, and the table is as wide as its columns', async () => {
  const { map, inside, shown } = await open('');
  await inside.getByRole('button', { name: 'Add stage' }).click();
  await inside.getByRole('button', { name: 'Add stage' }).click();
  await inside.getByRole('button', { name: 'Add stage' }).click();
  expect(names(shown())).toBe('Stage 1 Stage 2 Stage 3');
  // Three stages, the column of names and the one with the button are five columns of 200 px. The
  // sizes are polled because the drawing may come after the change.
  await expect.poll(() => [map.ground.querySelector<HTMLElement>('.journey-stages')?.offsetWidth, map.height]).toEqual([1000, 450]);
  expect(JSON.parse(map.cjmtext)).toMatchObject({
    title: 'Customer Journey Map',
    cellWidth: 200,
    stages: [{ fontColor: 'white' }, {}, {}],
  });
  QZ_ChangeManager.execUndo();
  expect(names(shown())).toBe('Stage 1 Stage 2');
});

test('what somebody types on about a stage of a map that a co-editor deletes is kept', async () => {
  const { map, editor, inside } = await open(mapOf(1));
  map.openEditor();
  await inside.getByText('Stage 1').dblClick();
  await page.getByRole('dialog', { name: 'Stage' }).getByLabelText('Name').click();
  await takeFromOthers(editor, { type: 'removeComponents', cids: [map.cid] } as Change);
  await userEvent.keyboard(' in the old town');
  const rest = async () => (await keptHere()).filter(({ words }) => words.endsWith(' in the old town'));
  await expect.poll(rest).toHaveLength(1);
  // The drawer outlasts this test, and a later one expects it to be empty.
  for (const { id } of await rest()) await throwAway(id);
});

test('a stage is renamed, moved and deleted in its panel, and comes back with its cells', async () => {
  const { map, editor, inside, shown } = await open(mapOf(3, { type: 'text' }));
  map.openEditor();
  const [, , third] = shown().stages;
  const [section] = shown().sections;
  map.change('setcell', { sectionId: section?.id ?? '', stageId: third?.id ?? '', cell: { content: encodeURIComponent('<p>Hello</p>') } });
  await inside.getByText('Stage 3').dblClick();
  const panel = page.getByRole('dialog', { name: 'Stage' });
  await panel.getByLabelText('Name').fill(' ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Name cannot be empty')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  // The panel is there again after the question.
  await expect.element(panel.getByLabelText('Name')).toHaveValue('Stage 3');
  // From third place two moves reach the left end. The third press meets a button that is
  // aria-disabled by then, hence the forced click, and must leave no step to undo: one for the
  // cell and two for the moves make the three below.
  for (let press = 0; press < 3; press++) await panel.getByRole('button', { name: 'Move left' }).click({ force: true });
  expect(names(shown())).toBe('Stage 3 Stage 1 Stage 2');
  await expect.element(panel.getByRole('button', { name: 'Move left' })).toHaveAttribute('aria-disabled', 'true');
  expect(editor.page?.undo.length).toBe(3);
  await panel.getByLabelText('Name').fill('Arrive');
  await userEvent.keyboard('{Enter}');
  expect(names(shown())).toBe('Arrive Stage 1 Stage 2');
  // Not awaited, because the removal waits for the answer that is clicked below.
  void map.remove({ kind: 'stage', stageId: third?.id ?? '' });
  await expect.element(page.getByText("Permanently delete this stage 'Arrive' and its contents ?")).toBeVisible();
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => names(shown())).toBe('Stage 1 Stage 2');
  QZ_ChangeManager.execUndo();
  await expect.element(inside.getByText('Hello')).toBeVisible();
});

test('a name that is being typed outlasts what others change meanwhile', async () => {
  const { map, shown } = await open(mapOf(1));
  map.openEditor();
  const [{ id: stageId } = { id: '' }] = shown().stages;
  await map.edit({ kind: 'stage', stageId });
  await userEvent.keyboard('Arrive');
  // Plays a co-editor who changes the name and the colour while the field is open. The redraw must
  // not put the other name over the typed one, and Enter must send the name without setting the
  // colour back.
  map.change('updatestage', { stageId, stage: { stage: 'Stage 1, early', color: '#112233' } });
  map.redrawNow();
  await expect.element(page.getByLabelText('Name')).toHaveValue('Arrive');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(shown().stages).toMatchObject([{ stage: expect.stringContaining('Arrive'), color: '#112233' }]);
});

test('a graph section is made with its faces, and its line follows those that are chosen', async () => {
  const { inside, shown, all } = await open(mapOf(3));
  await inside.getByRole('button', { name: 'Add section' }).click();
  const panel = page.getByRole('dialog', { name: 'New section' });
  await panel.getByLabelText('Content').selectOptions('graph');
  await panel.getByRole('button', { name: 'Dashed' }).click();
  await panel.getByRole('button', { name: 'Create section' }).click();
  await expect.element(page.getByText('Section name cannot be empty')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await panel.getByLabelText('Name').fill('Mood');
  await userEvent.keyboard('{Enter}');
  expect(shown().sections).toMatchObject([{ name: 'Mood', type: 'graph', graphline: 'curve', graphtype: 'dashed', items: {} }]);
  // Picks the face in the second stage. The other two have no stored cell and so count as being on
  // the first level, which is why Delighted is pressed in both.
  await inside.getByRole('button', { name: 'Frustrated' }).nth(1).click();
  await expect.poll(() => isOnFaces(all)).toEqual([true, true, true]);
  expect(all('[aria-pressed="true"]').map((face) => face.ariaLabel)).toEqual(['Delighted', 'Frustrated', 'Delighted']);
});

/** Whether the line goes through the middle of the chosen face of each stage, as the browser has drawn both. */
function isOnFaces(all: (selector: string) => HTMLElement[]): boolean[] {
  const [path] = all('.journey-line path') as unknown as SVGPathElement[];
  // The matrix takes points of the path to the screen, zoom included, where they can be compared
  // with the rectangles of the faces.
  const matrix = path?.getScreenCTM();
  const length = path?.getTotalLength() ?? 0;
  const points = Array.from({ length: 4001 }, (_, step) =>
    path?.getPointAtLength((length * step) / 4000).matrixTransform(matrix ?? undefined),
  );
  return all('.journey-face[aria-pressed="true"]').map((face) => {
    const { left, top, width, height } = face.getBoundingClientRect();
    // The tolerance is a twentieth of the width of the face as drawn, so it grows with the zoom:
    // 1.4 px for a face of 28 px, 2.8 px at 200 %. Without a path no point is defined, and each
    // face gives false.
    return points.some((point) => point && Math.hypot(point.x - left - width / 2, point.y - top - height / 2) < 0.05 * width);
  });
}

test('on random maps, at 50 and 200 % and in the exported picture, each line lies on the faces that were chosen', async () => {
  // The seed settles the whole map, so a failure can be repeated: seed 1 has 3 stages of 171 px, 3
  // levels and a curve, seed 3 has 5 stages of 253 px, 2 levels and a curve.
  for (const [seed, zoom] of [0.5, 2, 0.5, 2].entries()) {
    const line = seed % 2 ? 'curve' : 'straight';
    const graphs = firstLevels().slice(0, 2 + (seed % 3));
    const journey = mapOf(2 + seed, {
      type: 'graph',
      name: 'A long name that takes many lines in its cell '.repeat(seed),
      graphs,
      graphline: line,
    });
    journey.cellWidth = 130 + 41 * seed;
    const [section] = journey.sections;
    // The remainder can be one past the last level, where levelOf falls back to the first. Seed 1
    // with its 3 levels gives 1, 0 and 3, so its third stage lies on the first face.
    for (const [index, { id }] of journey.stages.entries())
      journeyChanges.setcell(journey, {
        sectionId: section?.id ?? '',
        stageId: id,
        cell: { num: (index * 7 + seed) % (graphs.length + 1) },
      });
    const { editor, all } = await open(journey);
    editor.zoomTo(zoom);
    const onAll = journey.stages.map(() => true);
    await expect.poll(() => isOnFaces(all)).toEqual(onAll);
    const sheet = new SheetStage(editor, await pageSheet(editor, editor.page as QZ_Page));
    onTestFinished(() => sheet.remove());
    await sheet.show(document.body);
    // The selector is kept to the sheet, since the editor has drawn the same map elsewhere in the
    // page.
    expect(isOnFaces((selector) => [...sheet.element.querySelectorAll<HTMLElement>(selector)])).toEqual(onAll);
  }
});

test('columns without a width of their own share the component, which keeps its width however often it is drawn', async () => {
  const { cellWidth: _, ...journey } = mapOf(3, { type: 'text' });
  const { map } = await open(journey);
  // If drawing fed a measured size back into the width, the map would grow or shrink from frame to
  // frame, and five rounds would show it. Three stages and two more columns share 632 px, which is
  // 126 each in whole pixels.
  for (let time = 0; time < 5; time++) {
    map.redrawNow();
    await new Promise(requestAnimationFrame);
  }
  expect([map.width, map.columnWidth, map.height]).toEqual([632, 126, 450]);
});

test('a map of a fixed size scrolls in the window, and has no scroll bars in a picture', async () => {
  const { map, editor } = await open(mapOf(6, { type: 'text' }));
  QZ_ChangeManager.edit([map], () => Object.assign(map, { autoSize: false, esize: { width: 500, height: 90 } }));
  map.redrawNow();
  const [journey] = map.ground.children as unknown as [HTMLElement];
  // Eight columns of 200 px need 1600 px and the map gets 500 by 90, so it has to scroll both
  // ways. A browser cuts a scroll position down to the room there is, so getting 300 and 20 back
  // proves that there is enough.
  journey.scrollTo(300, 20);
  expect([map.width, journey.scrollLeft, journey.scrollTop]).toEqual([500, 300, 20]);
  const sheet = new SheetStage(editor, await pageSheet(editor, editor.page as QZ_Page));
  onTestFinished(() => sheet.remove());
  await sheet.show(document.body);
  const drawn = sheet.element.querySelector('.journey') as Element;
  expect(getComputedStyle(drawn).overflow).toBe('hidden');
});

test('a text is written with a list; what is pasted or dropped comes without its formats', async () => {
  const { map, shown, inside } = await open(mapOf(2, { type: 'text' }));
  map.openEditor();
  await inside.getByRole('cell').first().dblClick();
  const panel = page.getByRole('dialog', { name: 'Cell' });
  await panel.getByRole('textbox', { name: 'Text' }).click();
  await panel.getByRole('button', { name: 'Bulleted list' }).click();
  await userEvent.keyboard('Find a time{Enter}');
  const clipboardData = new DataTransfer();
  // The same words come once as HTML with bold and once as plain text; the saved list has no bold,
  // neither from the paste nor from the drop.
  clipboardData.setData('text/html', '<b>Call</b> us');
  clipboardData.setData('text/plain', 'Call us');
  const text = document.activeElement as HTMLElement;
  text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  // Enter has begun a second item. The drop is aimed just inside the right end of its paragraph,
  // so it lands in the line that was pasted and both texts end up in that item.
  const line = text.querySelector('li:last-child p') as HTMLElement;
  const { right, bottom } = line.getBoundingClientRect();
  const place = { clientX: right - 2, clientY: bottom - 4 };
  text.dispatchEvent(new DragEvent('drop', { dataTransfer: clipboardData, ...place, bubbles: true, cancelable: true }));
  await panel.getByRole('button', { name: 'Save' }).click();
  const [cell] = Object.values(shown().sections[0]?.items ?? {});
  expect(decodeURIComponent(cell?.content ?? '')).toBe('<ul><li><p>Find a time</p></li><li><p>Call usCall us</p></li></ul>');
  await expect.element(inside.getByText('Call us')).toBeVisible();
});

test('letters on a cell that was clicked are written there, and what Escape or an undo has given up does not come back', async () => {
  const end = new AbortController();
  onTestFinished(() => end.abort());
  followTyping(end.signal);
  const { map, shown, inside } = await open(mapOf(2, { type: 'text' }));
  map.openEditor();
  const [first, second] = [inside.getByRole('cell').first(), inside.getByRole('cell').nth(1)];
  await first.click();
  await userEvent.keyboard('Find a time{Escape}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await first.click();
  await userEvent.keyboard('Call');
  await userEvent.click(second);
  await userEvent.keyboard('Wait');
  // After a second it lies on this machine.
  await keepTyped();
  // Undo takes back Wait, which has been kept by now. Typing in that cell again must begin from
  // nothing, so Pay stands alone in it and the drawer is empty at the end.
  await userEvent.keyboard('{Control>}z{/Control}');
  await userEvent.click(first);
  await userEvent.click(second);
  await userEvent.keyboard('Pay');
  await page.getByRole('button', { name: 'Save' }).click();
  expect(shown().stages.map(({ id }) => cellMarkup(shown().sections[0]?.items[id]))).toEqual(['<p>Call</p>', '<p>Pay</p>']);
  await keepTyped();
  expect((await keptHere()).map(({ words }) => words)).toEqual([]);
});

test('the text of a cell is cut and pasted into another one, behind what stands there', async () => {
  const { map, shown, inside } = await open(mapOf(2, { type: 'text' }));
  const [sectionId = '', [one = '', two = '']] = [shown().sections[0]?.id, shown().stages.map(({ id }) => id)];
  map.change('setcell', { sectionId, stageId: one, cell: { content: encodeURIComponent('<p><b>Call</b> us</p>') } });
  map.change('setcell', { sectionId, stageId: two, cell: { content: encodeURIComponent('<p>Wait</p>') } });
  map.openEditor();
  const clipboardData = new DataTransfer();
  // The events go to the body, since the cell is found by the focus and not by their target. One
  // DataTransfer serves both, as the clipboard between cut and paste.
  const send = (type: string) => document.body.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  await inside.getByRole('cell').first().click();
  send('cut');
  await inside.getByRole('cell').nth(1).click();
  send('paste');
  expect(clipboardData.getData('text/plain')).toBe('Call us');
  const texts = [one, two].map((id) => cellMarkup(shown().sections[0]?.items[id]));
  // Cutting empties the cell, and the bold is still there after the paste because the markup
  // travels beside the plain text.
  expect(texts).toEqual(['', '<p>Wait</p><p><b>Call</b> us</p>']);
});

test('a panel closes and says so when its stage is deleted elsewhere', async () => {
  const { map, shown } = await open(mapOf(2, { type: 'text' }));
  map.openEditor();
  const [{ id: stageId } = { id: '' }] = shown().stages;
  await map.edit({ kind: 'cell', sectionId: shown().sections[0]?.id ?? '', stageId });
  await expect.element(page.getByRole('textbox', { name: 'Text' })).toHaveFocus();
  await userEvent.keyboard('Kept');
  map.change('deletestage', { stageId });
  await expect.element(page.getByText('This cell is gone.')).toBeVisible();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // The words are there when the stage comes back.
  expect(cellMarkup(shown().sections[0]?.items[stageId])).toBe('<p>Kept</p>');
});

test('a picture or an icon that arrives late lies in the cell that asked for it', async () => {
  const { map, editor, shown } = await open(mapOf(2, { type: 'image' }, { type: 'icon' }));
  map.openEditor();
  // Both pickers are replaced by functions that hand their callbacks to the test, which can then
  // answer after the panel has gone on to another cell.
  let [arrive, take] = [(_picture: object) => {}, (_path: string) => {}];
  const pick = () => new Promise<object>((resolve) => (arrive = resolve));
  const pickIcon = (_anchor: HTMLElement, _kind: string, taking: typeof take) => (take = taking);
  Object.assign(qz_main, { imageController: { pick }, artworkController: { pick: pickIcon } });
  const [first, second] = shown().stages.map(({ id }) => id) as [string, string];
  const [pictures, icons] = shown().sections.map(({ id }) => id) as [string, string];
  const panel = page.getByRole('dialog', { name: 'Cell' });
  await map.edit({ kind: 'cell', sectionId: pictures, stageId: first });
  await panel.getByRole('button', { name: 'Choose picture' }).click();
  await map.edit({ kind: 'cell', sectionId: icons, stageId: first });
  await panel.getByRole('button', { name: 'Add icon' }).click();
  await map.edit({ kind: 'cell', sectionId: icons, stageId: second });
  arrive({ id: 'street.png' });
  take('/svg/phosphor/house.svg');
  await expect.poll(() => map.getFileAssets()).toEqual(['street.png']);
  expect(shown().sections.map(({ items }) => Object.keys(items))).toEqual([[first], [first]]);
  expect(shown().sections[1]?.items[first]?.icons).toMatchObject([{ iconurl: '/svg/phosphor/house.svg', icontype: 'phosphor', label: '' }]);
  expect(editor.page?.undo.length).toBe(2);
});

test('of two who begin a map, a cell or an icon at once, both keep what they have done', async () => {
  const { map, shown } = await open(mapOf(2, { type: 'text' }, { type: 'icon' }));
  const base = map.cjmtext;
  const [{ id: stageId } = { id: '' }] = shown().stages;
  const [text, icons] = shown().sections.map(({ id }) => id) as [string, string];
  const after = (change: (journey: Journey) => void, before = base) => {
    const journey = map.readText(before) as Journey;
    change(journey);
    return journeyForm.write(journey);
  };
  // Ä and Ö are stored as %C3%84 and %C3%96 and the percent sign as %25, so a merge that mixed the
  // letters of the encoded text could leave something that no longer decodes. Either order of the
  // words will do.
  const write = (word: string) => (journey: Journey) => {
    journeyChanges.setcell(journey, { sectionId: text, stageId, cell: { content: encodeURIComponent(`<p>${word}</p>`) } });
    journeyChanges.addicon(journey, { sectionId: icons, stageId, icon: { iconurl: word, icontype: '' } });
  };
  const both = map.readText(mergeProperty(map, 'cjmtext', base, after(write('Ä %')), after(write('Ö')))) as Journey;
  expect(cellMarkup(both.sections[0]?.items[stageId])).toMatch(/Ä %.*Ö|Ö.*Ä %/);
  expect(both.sections[1]?.items[stageId]?.icons).toHaveLength(2);
  const begun = map.readText(
    mergeProperty(map, 'cjmtext', '', after(journeyChanges.addstage, ''), after(journeyChanges.addstage, '')),
  ) as Journey;
  expect(begun.stages).toHaveLength(2);
  // A user who undoes the first step leaves the others the look of the map.
  const first = after(journeyChanges.addstage, '');
  // The base has one stage; one side has undone it down to an empty text, and the other has added
  // a second. Just the second stage is left, with the look that came with the first step.
  const left = map.readText(mergeProperty(map, 'cjmtext', first, '', after(journeyChanges.addstage, first))) as Journey;
  expect(left).toMatchObject({ ...firstLook, stages: [{ stage: 'Stage 2' }] });
  // The cell of a stage that is deleted meanwhile stays, and comes back with it.
  const gone = after((journey) => journeyChanges.deletestage(journey, { stageId }));
  const written = map.readText(mergeProperty(map, 'cjmtext', base, after(write('Late')), gone)) as Journey;
  expect([written.stages.length, cellMarkup(written.sections[0]?.items[stageId])]).toEqual([1, '<p>Late</p>']);
});

test('points keep their index when a level goes, and lie on the first one past the end', () => {
  const section = { graphs: firstLevels().slice(0, 3) } as JourneySection;
  // A whole number within the levels stays; -1, 1.5 and a missing number give 0. After the middle
  // level is removed, 1 means the former third level, and 2 is past the end and gives 0.
  const levels = () => [0, 1, 2, -1, 1.5, undefined].map((num) => levelOf(section, { num } as JourneyCell));
  expect(levels()).toEqual([0, 1, 2, 0, 0, 0]);
  section.graphs?.splice(1, 1);
  expect(levels()).toEqual([0, 1, 0, 0, 0, 0]);
});

// In the first row the way across is 200, so the flat ends are 0.05 × 200 = 10 long and the
// control points lie at 0.66 and 0.33 of it, 132 and 66. In the second it is -200, but the flat
// ends use its absolute value: they run from 200 to 210 and from -10 to 0.
test.each<[points: [number, number, number, number], path: string]>([
  [[0, 100, 200, 0], 'M0,100 L10,100 C132,100 66,0 190,0 L200,0'],
  [[200, 50, 0, 0], 'M200,50 L210,50 C68,50 134,0 -10,0 L0,0'],
])('a curve from and to %j', (points, path) => {
  expect(drawCurve(...points)).toBe(path);
});

// For a grey the weighted brightness is the grey itself, so the change from white to black words
// lies between 219 (DB) and 220 (DC). A short hex colour is understood, while a name such as plum
// gets white, light as it is.
test.each([
  ['#DCDCDC', 'black'],
  ['#DBDBDB', 'white'],
  ['#A38ED9', 'white'],
  ['#0052CC', 'white'],
  ['#fff', 'black'],
  ['plum', 'white'],
])('words on %s are %s', (color, ink) => {
  expect(getContrastYIQ(color)).toBe(ink);
});

test('where white words are hard to read, the panel of the stage offers colours in which they are not', async () => {
  const { map } = await open(mapOf(1));
  const [stage] = map.document?.stages ?? [];
  const show = async (color: string) => {
    map.change('updatestage', { stageId: stage?.id ?? '', stage: { color } });
    await map.edit({ kind: 'stage', stageId: stage?.id ?? '' });
    return page.getByRole('group', { name: 'Easier to read' });
  };
  // On this blue white words can be read, so the group is missing. The yellow that follows brings
  // it, and taking an offer both changes the stage and makes the group go.
  expect((await show('#0052cc')).query()).toBeNull();
  const offered = await show('#ffe100');
  await offered.getByRole('button').first().click();
  await expect.element(offered).not.toBeInTheDocument();
  expect(map.document?.stages[0]?.color).toMatch(/^#(?!ffe100)/);
});

test('who only looks can select a section and change nothing', async () => {
  const { map, inside, shown } = await open(mapOf(3, { type: 'graph', graphs: firstLevels() }), 'Reviewer');
  const before = map.cjmtext;
  await expect.element(inside.getByRole('button', { name: 'Frustrated' }).first()).toBeDisabled();
  // The column for adding counts in the width for a reader too, though its button cannot be found:
  // 3 + 2 columns of 200 px.
  expect(map.ground.querySelector<HTMLElement>('.journey-stages')?.offsetWidth).toBe(1000);
  expect(await inside.getByRole('button', { name: 'Add stage' }).query()).toBeNull();
  map.change('addstage');
  await map.edit({ kind: 'stage', stageId: shown().stages[0]?.id ?? '' });
  expect([map.cjmtext, page.getByRole('dialog').elements().length]).toEqual([before, 0]);
});

// A list, a map whose stages are no list, and a text that is no JSON. A change must not replace
// any of them with a new map.
test.each(['[]', '{"stages": 5}', 'half a map'])('a text that is no map stays as it is: %s', async (text) => {
  const { map, inside } = await open(text);
  await expect.element(inside.getByText('This content cannot be read.')).toBeVisible();
  map.change('addstage');
  expect(map.cjmtext).toBe(text);
});

test('what the AI changes keeps the look of a map, also where that says nothing of it', async () => {
  // Takes out two fields of the look, so that the map opens without them. When the answer of the
  // AI is taken in, no defaults may slip in for what was missing.
  const { cellWidth: _, stageColor: __, ...bare } = mapOf(2, { name: 'Doing' });
  const { map, shown } = await open(bare as Journey);
  const [first, ...others] = shown().stages;
  map.sendGenText({ data: { generatedtext: JSON.stringify({ ...shown(), stages: [{ ...first, stage: 'Find' }, ...others] }) } });
  expect(names(shown())).toContain('Find');
  expect(shown()).not.toHaveProperty('cellWidth');
  expect(shown()).not.toHaveProperty('stageColor');
});
