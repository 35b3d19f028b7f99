/*
 * Lets a real model with random weights fill a board that holds one component of each listed kind,
 * and therefore checks that something usable arrived, not what it says. The same board then serves
 * for changing existing content, for cancelling a request under way and for writing a document
 * template. The order matters: the change needs the wireframe filled by the first loop, and the
 * cancel relies on request counts read just before it. The test is skipped where the model is not
 * installed.
 */
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { Generated } from '#editor/components/base/GeneratingToolbar.ts';
import { hasLlama } from '../scripts/test-tools.mjs';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';
import { startLlama } from './harness/start-llama.ts';

/** Every kind of component that the AI fills, as it is placed. */
const kinds = [
  'QZ_VerticalBarChart',
  'QZ_PieChart2',
  'QZ_ScatterChart',
  'QZ_BubbleChart',
  'QZ_AdvancedDataGrid',
  'QZ_CheckList_ID',
  'QZ_SpinningWheel_ID',
  'QZ_Poll_ID',
  'QZ_UpvoteIdeas_ID',
  'QZ_Kanban_ID',
  'QZ_GanttChart_ID',
  'QZ_Calendar_ID',
  'QZ_Timeline_ID',
  'QZ_Swimlane_ID',
  'QZ_StoryBoard_ID',
  'QZ_TreeDiagram_ID',
  'QZ_Wireframe_ID',
  'QZ_DataSimulator_ID',
  'QZ_MindMap_ID',
  'QZ_KnowledgeGraph_ID',
];

/**
 * Four columns, 420 apart, in rows 320 apart, so that boxes of 400 by 300 never overlap. Index 5
 * lands at x 420, y 320.
 */
const placed = kinds.map((kind, index) => {
  const place = `x="${(index % 4) * 420}" y="${Math.floor(index / 4) * 320}" w="400" h="300"`;
  return `<component type="${kind}" eid="${kind}" cid="${kind}" ${place}><settings></settings></component>`;
});

/**
 * Resolves to whether the saved form of the page differs after the request, so an answer that
 * changes nothing counts as false. The kind doubles as the component's id, as it was placed. The
 * charts flag follows from the name alone and so is also true for QZ_GanttChart_ID.
 */
const ask = (editor: Page, kind: string, prompt = 'a trip') =>
  editor.evaluate(
    async ({ kind, prompt }) => {
      const { editorController, rtc } = qz_main;
      const saved = () => editorController?.page?.formXML();
      const before = saved();
      await rtc?.generateAIComp({ prompt, charts: kind.includes('Chart') }, kind, kind);
      return saved() !== before;
    },
    { kind, prompt },
  );

test.skipIf(!hasLlama())('a real model fills every kind of component, and hears of a cancel', async () => {
  const model = await startLlama();
  onTestFinished(model.close);
  const app = await startApplication({ settings: { QZ_AI: model.url } });
  const { editor } = await openProject(app, placed);
  const filled: Record<string, unknown> = {};
  // One request after the other. A failure is kept as its message, so the remaining kinds still
  // run and the comparison below shows which kind failed and why.
  for (const kind of kinds) filled[kind] = await ask(editor, kind).catch((error: Error) => error.message);
  // Only simulations that run are taken, and only events on days that there are: random weights rarely write one.
  const tried = expect.toSatisfy((value) => value === true || /answer could not be used/.test(value));
  const all = Object.fromEntries(kinds.map((kind) => [kind, true]));
  // Later keys win, so the two tolerant matchers replace the plain true for their kinds.
  expect(filled).toEqual({ ...all, QZ_DataSimulator_ID: tried, QZ_Calendar_ID: tried });

  const change = editor.evaluate(async () => {
    const wireframe = qz_main.editorController?.getComponentById('QZ_Wireframe_ID') as Generated;
    const { eid, NAME, generatedContent: present } = wireframe;
    return (await qz_main.rtc?.generateAIComp({ prompt: 'in red', present: present as never }, eid, NAME))?.data;
  });
  // Success and failure both become a string, so that one pattern can judge either outcome.
  const changed = await change.then(
    (data) => data?.generatedwireframe,
    ({ message }: Error) => message,
  );
  // What random weights write may come to nothing, and the user reads that.
  expect(changed).toMatch(/"steps":\s*\[|The AI has found nothing to change/);

  const { asked } = model.counts;
  // Without the hold, the model could finish its answer before the abort arrives.
  await model.holdNext();
  // Not awaited here, since it settles only after the abort below. The controller is put on
  // globalThis because the next evaluate is a separate function and shares no variables with this
  // one.
  const cancelled = editor.evaluate(async () => {
    const job = new AbortController();
    Object.assign(globalThis, { job });
    return qz_main.rtc?.generateAIComp({ prompt: 'a trip' }, 'QZ_Kanban_ID', 'QZ_Kanban_ID', job.signal).catch(({ name }) => name);
  });
  // The abort has to meet a request that the model has already received, otherwise nothing could
  // be dropped on its side.
  await expect.poll(() => model.counts.asked).toBe(asked + 1);
  await editor.evaluate(() => Reflect.get(globalThis, 'job').abort());
  expect(await cancelled).toBe('AbortError');
  await expect.poll(() => model.counts.dropped).toBe(1);

  const press = (name: string) => editor.getByRole('button', { name, exact: true }).first().click();
  await press('Docs');
  await editor.getByText('Start writing').waitFor();
  await press('Document actions');
  await editor.getByRole('menuitem', { name: 'Templates…' }).click();
  await press('Write with AI');
  await editor.getByLabel('Enter prompt').fill('Meeting outline');
  await press('Write');
  await press('Use template');
  await editor.getByRole('textbox', { name: 'Document' }).getByRole('heading', { level: 2 }).first().waitFor();
});
