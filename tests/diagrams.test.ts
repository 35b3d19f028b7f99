/*
 * Two applications on one service show the same page, and one hand works in the first of them. A
 * connector is drawn, bent, labelled, moved along with its shape, deleted and brought back, and
 * after the main steps both windows must have the same paths. Then a freehand stroke must show in
 * the second window before the mouse is released, and become a picture afterwards.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { Hand } from './harness/Hand.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { soon } from './harness/patience.ts';
import { shareApplication } from './harness/share-application.ts';

const shape = (id: string, x: number, y: number) =>
  `<component type="QZ_Rectangle2" eid="${id}" cid="${id}" x="${x}" y="${y}" w="100" h="100"></component>`;

/** The lines of all connectors as the window draws them. */
const lines = (editor: Page) => editor.locator('.qzNodeConnectorPath').evaluateAll((paths) => paths.map((path) => path.getAttribute('d')));

test('a co-editor sees the same connector, and a stroke while it is drawn', async () => {
  const app = await shareApplication();
  const { editor: one, user, project } = await openProject(app, [shape('a', 60, 100), shape('b', 360, 300)]);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project);
  await one.waitForFunction(() => qz_main.rtc?.isShared);
  const hand = new Hand(one);
  const expectTheSame = (count: number) =>
    soon(async () => {
      const drawn = await lines(one);
      // Comparing the path data itself, not only the count, catches a connector that runs
      // differently in the second window.
      expect([drawn.length, await lines(two)]).toEqual([count, drawn]);
    });

  await hand.click([110, 150]);
  await one.locator('.editor-connect').first().waitFor();
  // The drag starts 22 to the right of the edge of "a", where the click brought up the handles for
  // connecting, and ends in the middle of "b".
  await hand.drag([182, 150], [410, 350]);
  await one.getByRole('checkbox', { name: 'Hand-drawn' }).click();
  // The point 260, 250 lies halfway between the facing edges of the shapes and halfway between
  // their middles. Pulling there moves the upright part of the connector to x 220, where the
  // double click then finds it.
  await hand.drag([260, 250], [220, 250]);
  await hand.doubleClick([220, 190]);
  await one.getByRole('textbox', { name: 'Label', exact: true }).waitFor();
  await hand.press('N', 'o', 'Enter');
  await two.getByText('No', { exact: true }).waitFor();
  // Moving "b" by 40 in both directions makes the connector follow.
  await hand.drag([410, 350], [450, 390]);
  await expectTheSame(1);
  await hand.press('Delete');
  await expectTheSame(0);
  await hand.press('Control+z');
  await expectTheSame(1);

  await hand.press('p');
  await one.getByRole('toolbar', { name: 'Drawing' }).waitFor();
  await hand.to([60, 400]);
  await one.mouse.down();
  await hand.to([160, 450]);
  // The button is still down here, so the stroke can only have come while it was being drawn.
  await two.locator('.editor-stroke').waitFor({ state: 'attached' });
  await one.mouse.up();
  await two.locator('.qzWFCompCls img').waitFor();
  // The stroke must go once the picture is there, or the drawing would show twice.
  await two.locator('.editor-stroke').waitFor({ state: 'detached' });
});
