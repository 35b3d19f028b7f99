/*
 * Drives the customer journey map in a real browser, from the stored text to what the user sees
 * and back. Most tests build a map with `mapOf`, load it through `open` and then act either on the
 * drawn table or on the power-up's own methods. They compare the document, read anew by `shown`,
 * with the page and the undo list. Drawing comes after the change of the document, so checks of
 * the page poll while those of the document mostly compare at once.
 */
import '../../../../../styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { changes, type Journey, journeyForm, newJourney, type Section } from '../../../../../../contract/powerups/journey.ts';
import { firstLevels } from '../../../../../../contract/powerups/journey-steps.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { openPowerUp, storedPowerUp } from '../../../testing/open-power-up.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

/**
 * Stages come first and sections after them, through the same change functions that the contract
 * offers. A section without a name is named after its type, so `{ type: 'text' }` gives one called
 * "text".
 */
function mapOf(count: number, ...sections: Partial<Section>[]): Journey {
  const map = newJourney();
  for (let index = 0; index < count; index++) changes.addstage(map);
  for (const section of sections) changes.addsection(map, { section: { type: 'text', name: section.type, ...section } as Section });
  return map;
}

/**
 * Takes a map, or a raw text for content that is no valid map. Quotes go in as entities, and the
 * last test expects them back in `cjmtext` as plain quotes. `shown` is a function because the
 * document must be read again after each change.
 */
async function open(map: Journey | string, role?: 'Reviewer') {
  const text = typeof map === 'string' ? map : journeyForm.write(map);
  const stored = storedPowerUp('QZ_CustomerJourney_ID', 'cjmtext', text.replaceAll('"', '&quot;'));
  const opened = await openPowerUp<QZ_CustomerJourney_ID>(stored, role);
  return { ...opened, map: opened.powerUp, shown: () => opened.powerUp.document as Journey };
}

/**
 * Joins the stage names in their order, so that one string shows a rename, a move and a deletion
 * alike.
 */
const names = ({ stages }: Journey) => stages.map(({ stage }) => stage).join(' ');

test('an empty map grows by stages; each is one step to undo, and the table is as wide as its columns', async () => {
  const { map, inside, shown } = await open('');
  await inside.getByRole('button', { name: 'Add stage' }).click();
  await inside.getByRole('button', { name: 'Add stage' }).click();
  await inside.getByRole('button', { name: 'Add stage' }).click();
  expect(names(shown())).toBe('Stage 1 Stage 2 Stage 3');
  await expect.poll(() => [map.ground.querySelector<HTMLElement>('.journey-stages')?.offsetWidth, map.height]).toEqual([1000, 450]);
  expect(JSON.parse(map.cjmtext)).toMatchObject({
    title: 'Customer Journey Map',
    cellWidth: 200,
    stages: [{ fontColor: 'white' }, {}, {}],
  });
  // A single undo takes back the last click alone: three stages become two, not none.
  QZ_ChangeManager.execUndo();
  expect(names(shown())).toBe('Stage 1 Stage 2');
});

test('a stage is renamed, moved and deleted in its panel, and comes back with its cells', async () => {
  const { map, editor, inside, shown } = await open(mapOf(3, { type: 'text' }));
  map.openEditor();
  // Only the id of this stage is used below, since its name and its position both change during
  // the test.
  const [, , third] = shown().stages;
  const [section] = shown().sections;
  // Cell content is kept URI-encoded, so the markup is encoded here before it is stored.
  map.change('setcell', { sectionId: section?.id ?? '', stageId: third?.id ?? '', cell: { content: encodeURIComponent('<p>Hello</p>') } });
  await inside.getByText('Stage 3').dblClick();
  const panel = page.getByRole('dialog', { name: 'Stage' });
  // A single blank counts as an empty name and must be refused.
  await panel.getByLabelText('Name').fill(' ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Name cannot be empty')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await map.edit({ kind: 'stage', stageId: third?.id ?? '' });
  // The third stage can move left only twice, so the last press meets a disabled button. `force`
  // lets that click through where the browser driver would otherwise wait for the button to be
  // enabled.
  for (let press = 0; press < 3; press++) await panel.getByRole('button', { name: 'Move left' }).click({ force: true });
  expect(names(shown())).toBe('Stage 3 Stage 1 Stage 2');
  await expect.element(panel.getByRole('button', { name: 'Move left' })).toHaveAttribute('aria-disabled', 'true');
  // The steps are the cell and two moves; neither the refused name nor the third press adds one.
  expect(editor.page?.undo.length).toBe(3);
  await panel.getByLabelText('Name').fill('Arrive');
  await userEvent.keyboard('{Enter}');
  expect(names(shown())).toBe('Arrive Stage 1 Stage 2');
  // Not awaited, because the question that it raises is answered only further down.
  void map.remove({ kind: 'stage', stageId: third?.id ?? '' });
  await expect.element(page.getByText("Permanently delete this stage 'Arrive' and its contents ?")).toBeVisible();
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => names(shown())).toBe('Stage 1 Stage 2');
  // The cell's text must return along with the stage, not just an empty column.
  QZ_ChangeManager.execUndo();
  await expect.element(inside.getByText('Hello')).toBeVisible();
});

test('a graph section is made with its faces, and its line follows those that are chosen', async () => {
  const { map, inside, shown, all } = await open(mapOf(3));
  await inside.getByRole('button', { name: 'Add section' }).click();
  const panel = page.getByRole('dialog', { name: 'New section' });
  await panel.getByRole('button', { name: 'Create section' }).click();
  await expect.element(page.getByText('Section name cannot be empty')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  // The refused attempt is over, so the panel is asked for again before the section is filled in.
  await map.edit({ kind: 'newsection' });
  await panel.getByLabelText('Content').selectOptions('graph');
  await panel.getByRole('button', { name: 'Dashed' }).click();
  await panel.getByLabelText('Name').fill('Mood');
  await userEvent.keyboard('{Enter}');
  // Only "Dashed" was pressed, so `curve` is what a new graph has by default. `items` is still
  // empty: no face has been chosen yet.
  expect(shown().sections).toMatchObject([{ name: 'Mood', type: 'graph', graphline: 'curve', graphtype: 'dashed', items: {} }]);
  // The second button of this name belongs to the second stage, as each stage has its own row of
  // faces.
  await inside.getByRole('button', { name: 'Frustrated' }).nth(1).click();
  await expect.poll(() => isOnFaces(all)).toEqual([true, true, true]);
  // The first and third stages have nothing stored and still show a pressed "Delighted", so the
  // line has a point in each column.
  expect(all('[aria-pressed="true"]').map((face) => face.ariaLabel)).toEqual(['Delighted', 'Frustrated', 'Delighted']);
});

/** Whether the line goes through the middle of the chosen face of each stage, as the browser has drawn both. */
function isOnFaces(all: (selector: string) => HTMLElement[]): boolean[] {
  // Without a path the length is 0 and each point is undefined, so every face gives false instead
  // of the function failing.
  const [path] = all('.journey-line path') as unknown as SVGPathElement[];
  // Points on a path come in the drawing's own units. This matrix turns them into screen pixels,
  // the measure that the faces' rectangles use.
  const matrix = path?.getScreenCTM();
  const length = path?.getTotalLength() ?? 0;
  // 4000 equal steps make 4001 points, so that both ends of the line are among them.
  const points = Array.from({ length: 4001 }, (_, step) =>
    path?.getPointAtLength((length * step) / 4000).matrixTransform(matrix ?? undefined),
  );
  return all('.journey-face[aria-pressed="true"]').map((face) => {
    const { left, top, width, height } = face.getBoundingClientRect();
    // The line may miss the middle by less than 5 % of the face's width: 2 pixels for a face 40
    // wide. As the limit grows with the face, it holds at each zoom.
    return points.some((point) => point && Math.hypot(point.x - left - width / 2, point.y - top - height / 2) < 0.05 * width);
  });
}

test('on random maps, at 50 and 200 %, each line lies on the faces that were chosen', async () => {
  // The index serves as the seed, so the four maps are the same in each run. Seed 3, for example,
  // gives five stages 253 wide, a curve and at most two levels, at 200 %.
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
    // The number runs from 0 to `graphs.length`, one value more than there are levels. With seed 3
    // and two levels the five stages get 0, 1, 2, 0, 1.
    for (const [index, { id }] of journey.stages.entries())
      changes.setcell(journey, { sectionId: section?.id ?? '', stageId: id, cell: { num: (index * 7 + seed) % (graphs.length + 1) } });
    const { editor, all } = await open(journey);
    editor.zoomTo(zoom);
    // One true is expected for each stage, so a stage without a pressed face makes the list too
    // short and fails as well.
    await expect.poll(() => isOnFaces(all)).toEqual(journey.stages.map(() => true));
  }
});

test('a text is written with a list; what is pasted comes without its formats', async () => {
  const { map, shown, inside } = await open(mapOf(2, { type: 'text' }));
  map.openEditor();
  await inside.getByRole('cell').first().dblClick();
  const panel = page.getByRole('dialog', { name: 'Cell' });
  await panel.getByRole('textbox', { name: 'Text' }).click();
  await panel.getByRole('button', { name: 'Bulleted list' }).click();
  // Enter starts a second list item, and the paste below lands in it.
  await userEvent.keyboard('Find a time{Enter}');
  // The clipboard holds the same words with and without markup. The expected text has no bold,
  // though the event offered it.
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', '<b>Call</b> us');
  clipboardData.setData('text/plain', 'Call us');
  // The event goes to the element that has just taken the typing. It must bubble and be cancelable
  // to behave like a paste by the user.
  document.activeElement?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  await panel.getByRole('button', { name: 'Save' }).click();
  const [cell] = Object.values(shown().sections[0]?.items ?? {});
  expect(decodeURIComponent(cell?.content ?? '')).toBe('<ul><li><p>Find a time</p></li><li><p>Call us</p></li></ul>');
  await expect.element(inside.getByText('Call us')).toBeVisible();
});

test('a panel closes and says so when its stage is deleted elsewhere', async () => {
  const { map, shown } = await open(mapOf(2, { type: 'text' }));
  map.openEditor();
  const [{ id: stageId } = { id: '' }] = shown().stages;
  await map.edit({ kind: 'cell', sectionId: shown().sections[0]?.id ?? '', stageId });
  // This text is never saved, so the panel has unsaved typing when its stage goes.
  await userEvent.keyboard('Lost');
  // The stage is deleted through the power-up and not through the panel, which therefore has to
  // notice it by itself.
  map.change('deletestage', { stageId });
  await expect.element(page.getByText('This cell is gone.')).toBeVisible();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('who only looks can select a section and change nothing', async () => {
  const { map, inside, shown } = await open(mapOf(3, { type: 'graph', graphs: firstLevels() }), 'Reviewer');
  const before = map.cjmtext;
  await expect.element(inside.getByRole('button', { name: 'Frustrated' }).first()).toBeDisabled();
  expect(map.ground.querySelector<HTMLElement>('.journey-stages')?.offsetWidth).toBe(1000);
  expect(await inside.getByRole('button', { name: 'Add stage' }).query()).toBeNull();
  // With no button to press, the change and the panel are asked for directly. Both must do
  // nothing: the text stays the same and no dialog opens.
  map.change('addstage');
  await map.edit({ kind: 'stage', stageId: shown().stages[0]?.id ?? '' });
  expect([map.cjmtext, page.getByRole('dialog').elements().length]).toEqual([before, 0]);
});

// The first two texts are valid JSON of the wrong shape, and the third is no JSON at all. A change
// must not replace any of them with a new map.
test.each(['[]', '{"stages": 5}', 'half a map'])('a text that is no map stays as it is: %s', async (text) => {
  const { map, inside } = await open(text);
  await expect.element(inside.getByText('This content cannot be read.')).toBeVisible();
  map.change('addstage');
  expect(map.cjmtext).toBe(text);
});
