/*
 * Follows one plan from template to picture with two people on the same board. Ada does all the
 * work in `p`, carries it into the empty plan `q` as exported text and renders that one; Grace's
 * page is only read, so a passing check also shows that the change reached her. The steps build on
 * each other: the counts include what was added before, and the Properties panel acts on whatever
 * is selected at the time.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { boxOf } from './harness/box-of.ts';
import { openTogether } from './harness/open-together.ts';
import { shareModel } from './harness/share-model.ts';
import { startPainter } from './harness/start-painter.ts';

/**
 * With a width of 480, plans at x 60 and 1200 do not overlap.
 */
const empty = (id: string, x: number) =>
  `<component type="QZ_FloorPlan_ID" eid="${id}" cid="${id}" x="${x}" y="60" w="480" h="388"><settings></settings></component>`;

interface Plan {
  readonly document: { readonly rooms: readonly object[]; readonly items: readonly { asset: string; r: number; w?: number }[] };
  readonly text: string;
}

/** How many rooms and things a plan has. */
const held = (page: Page, id: string) =>
  page.evaluate((id) => {
    const plan = qz_main.editorController?.getComponentById(id) as Plan | null | undefined;
    // Yields text such as "7,44" for seven rooms and 44 things, or just "," while the plan is not
    // there, so polling can go on without an error.
    return [plan?.document.rooms.length, plan?.document.items.length].join();
  }, id);

test('a template is furnished, goes to another plan as a file, and becomes a picture', async () => {
  const model = await shareModel(async () => '{}');
  const { ada, grace } = await openTogether('Editor', [empty('p', 60), empty('q', 1200)], {
    QZ_AI: model.url,
    QZ_AI_PICTURES: await startPainter(),
  });
  const plan = ada.locator('#p');
  await plan.getByRole('button', { name: 'Two-room flat' }).click();
  await expect.poll(() => held(grace, 'p')).toBe('7,44');

  // A bed by its other name, into the hall.
  await plan.locator('svg.plan').dblclick({ position: { x: 10, y: 10 } });
  await ada.getByRole('toolbar', { name: 'Floor plan tools' }).waitFor();
  await ada.keyboard.press('f');
  const search = ada.getByRole('searchbox', { name: 'Search furniture' });
  await search.fill('queen');
  await ada.getByRole('button', { name: 'Double bed' }).hover();
  await ada.mouse.down();
  // The mouse takes window coordinates, so the drop point is an offset from the sheet's corner.
  const sheet = await boxOf(plan.locator('svg.plan'));
  await ada.mouse.move(sheet.x + 330, sheet.y + 300, { steps: 5 });
  await ada.mouse.up();
  await ada.getByRole('button', { name: 'Rotate 90° (R)' }).click();
  await search.fill('standing lamp');
  await ada.getByRole('button', { name: 'Floor lamp' }).click();
  // The template's 44 things plus the dragged bed and the clicked lamp make 46; the rooms stay at
  // 7.
  await expect.poll(() => held(grace, 'p')).toBe('7,46');

  const panel = ada.getByRole('complementary', { name: 'Properties' });
  // The panel is about the lamp; the name of the plan leads back to the plan.
  await panel.getByRole('button', { name: 'Floor plan', exact: true }).click();
  await panel.getByRole('button', { name: 'Export', exact: true }).click();
  const exporting = ada.getByRole('dialog', { name: 'Export the floor plan' });
  await exporting.getByRole('button', { name: /^JSON/ }).click();
  // Read before the dialog closes, as the preview field goes with it.
  const text = await exporting.getByRole('textbox', { name: 'Preview' }).inputValue();
  await exporting.getByRole('button', { name: 'Close' }).click();
  expect(JSON.parse(text)).toMatchObject({ version: 2, unit: 0.5 });

  await ada.evaluate(() => {
    const editor = qz_main.editorController;
    // Selecting `q` turns the panel to that plan, so Import and the later rendering apply to it
    // and not to `p`. The cast only quiets the type check.
    editor?.selectItems([editor.getComponentById('q') as never]);
  });
  await panel.getByRole('button', { name: 'Import' }).click();
  const importing = ada.getByRole('dialog', { name: 'Import a floor plan' });
  await importing.getByRole('textbox').fill(text);
  await importing.getByRole('button', { name: 'Continue' }).click();
  await importing.locator('.document-preview svg').first().waitFor();
  await importing.getByRole('button', { name: 'Add the plan' }).click();
  // `q` began empty, so equal counts mean that everything exported has arrived, the bed and lamp
  // included.
  await expect.poll(() => held(grace, 'q')).toBe('7,46');

  await panel.getByRole('button', { name: 'Render as a picture' }).click();
  const dialog = ada.getByRole('dialog', { name: 'Render as a picture' });
  await dialog.getByRole('combobox', { name: 'View' }).selectOption({ label: 'Living room' });
  await dialog.getByRole('radio', { name: /^Nordic/ }).click();
  await dialog.getByRole('button', { name: 'Render', exact: true }).click();
  await dialog.getByText('300 × 200 px').waitFor();
  await dialog.getByRole('button', { name: 'Put beside it' }).click();
  // Asked on Grace's page, this waits until the picture is a component of the shared board and not
  // merely shown in Ada's dialog.
  await expect
    .poll(() => grace.evaluate(() => qz_main.editorController?.page?.childComponents.data.map(({ NAME }) => NAME)))
    .toContain('QZ_ImageComp');
});
