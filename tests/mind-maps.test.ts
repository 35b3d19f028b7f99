/*
 * Drives two editors of one project at the same time and checks that a mind map and a knowledge
 * graph end up alike in both. Input given in one window is checked by polling the other, so the
 * waits also show that a change has travelled. `written` turns the stored map into one line of
 * text to compare, while `openAt` and `drag` work the pointer by the boxes of things on the
 * screen. At the end the project is saved and made public, and a visitor opens both by its link.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { boxOf } from './harness/box-of.ts';
import { expectSame } from './harness/expect-same.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { shareApplication } from './harness/share-application.ts';
import { typeInField } from './harness/type-in-field.ts';

/**
 * One id serves as `eid` and `cid`, so the test can ask for 'm' or 'g' by either. The first
 * component ends at y 80 + 240 = 320, well above the second at 620, so neither covers the other.
 */
const component = (type: string, eid: string, y: number) =>
  `<component type="${type}" eid="${eid}" cid="${eid}" x="60" y="${y}" w="560" h="240"><settings></settings></component>`;

/**
 * Exact, since a name would otherwise match inside a longer one too.
 */
const topic = (window: Page, name: string) => window.getByRole('treeitem', { name, exact: true });
/** What is stored, such as "Bees(Honey Hive)", and what summaries cover. */
const written = (window: Page) =>
  window.evaluate(() => {
    type Topic = { id: string; topic: string; children: Topic[] };
    type Summary = { parent: string; start: number; end: number; label: string };
    // Declared in here because the callback runs in the browser, where nothing of this module
    // exists. A topic without children gives its bare name; with children it recurses, as in
    // "Topic 3(Comb)".
    const shape = ({ topic, children }: Topic): string => topic + (children.length > 0 ? `(${children.map(shape).join(' ')})` : '');
    const map = Reflect.get(qz_main.editorController?.page?.getComponentByCID('m') ?? {}, 'document') as
      | { nodeData: Topic; summaries: Summary[] }
      | undefined;
    // An empty text, not an error, lets a poll go on until the map is there.
    if (!map) return '';
    const all = (topic: Topic): Topic[] => [topic, ...topic.children.flatMap(all)];
    const summaries = map.summaries.map(({ parent, start, end, label }) => {
      const children = all(map.nodeData).find(({ id }) => id === parent)?.children ?? [];
      // `end` is included, hence the + 1: a summary from 0 to 2 takes slice(0, 3), which is "Jar
      // Comb Wax".
      return ` ${label}: ${children
        .slice(start, end + 1)
        .map(({ topic }) => topic)
        .join(' ')}`;
    });
    return shape(map.nodeData) + summaries.join('');
  });

test('two people draw a mind map and a knowledge graph at once; a visitor sees both as they are', async () => {
  const app = await shareApplication({ settings: { QZ_AI: 'off' } });
  const {
    editor: one,
    user,
    project,
  } = await openProject(app, [component('QZ_MindMap_ID', 'm', 80), component('QZ_KnowledgeGraph_ID', 'g', 620)], 'mindcove');
  // Runs on the service of the first application, so both editors work on the same stored project.
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const two = await openEditor(second, user, project, 'mindcove-editorview');

  await openAt(one, topic(one, 'Central topic'));
  await one.keyboard.type('Bees\n');
  await topic(one, 'Topic 2').dblclick();
  await typeInField(one, 'Honey\n');
  await one.keyboard.press('Tab');
  await one.keyboard.type('Jar\n');
  for (const word of ['Comb', 'Wax']) {
    await one.keyboard.press('Enter');
    await one.keyboard.type(`${word}\n`);
  }
  await topic(one, 'Jar').click();
  await topic(one, 'Comb').click({ modifiers: ['Shift'] });
  // Shift adds to the selection, so the summary made next covers all three topics.
  await topic(one, 'Wax').click({ modifiers: ['Shift'] });
  await photograph(one, 'three');
  await one.getByRole('treeitem').getByRole('button', { name: 'More' }).click();
  await one.getByRole('menuitem', { name: 'Summary' }).click();
  await typeInField(one, 'Products\n');
  await expect.poll(() => written(two)).toBe('Bees(Topic 1 Honey(Jar Comb Wax) Topic 3) Products: Jar Comb Wax');

  // Dragged to the other side of the root by one, while the other takes a topic away from the summary.
  await openAt(two, topic(two, 'Comb'));
  await two.keyboard.press('Escape');
  await drag(two, 'Comb', 'Topic 3');
  await expect.poll(() => written(one)).toContain('Topic 3(Comb)');
  // Dropped near the right edge of the root instead of its middle, which puts Topic 1 behind
  // Honey.
  await drag(one, 'Topic 1', 'Bees', 0.9);
  await expect.poll(() => written(one)).toBe('Bees(Honey(Jar Wax) Topic 1 Topic 3(Comb)) Products: Jar Wax');
  await expectSame(one, two, written);
  await photograph(one, 'map');

  const graph = one.locator('#g');
  await openAt(one, graph.getByText('Main'));
  await one.keyboard.press('Escape');
  await one.keyboard.press('Tab');
  await one.keyboard.type('Beekeeper\n');
  await expect.poll(() => two.locator('#g').getByText('Beekeeper').count()).toBe(1);
  // Inline styles are compared as text, so both windows have to place the topics alike to the
  // letter.
  const places = (window: Page) =>
    window.locator('#g .graph-topic').evaluateAll((all) => all.map((each) => (each as HTMLElement).style.cssText));
  await expectSame(one, two, places);
  await photograph(one, 'graph');

  await one.evaluate(() => qz_main.editorController?.saveProject());
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const visitor = await openStranger();
  await visitor.goto(`${await app.serviceUrl()}view/${project.id}`);
  await topic(visitor, 'Jar').waitFor();
  await photograph(visitor, 'visitor');
});

/** Outside, the component takes the pointer for what lies in it. */
async function openAt(window: Page, thing: Locator): Promise<void> {
  const { x, y, width, height } = await boxOf(thing);
  await window.mouse.dblclick(x + width / 2, y + height / 2);
}

/**
 * `across` is the share of the target's width at which to drop: 0.9 of a box 100 wide is 90 from
 * its left edge. Both boxes are measured before the button goes down, so a target that moves
 * during the drag is not followed. The steps give the page moves in between, not one jump.
 */
async function drag(window: Page, name: string, onto: string, across = 0.5): Promise<void> {
  const [from, to] = [await boxOf(topic(window, name)), await boxOf(topic(window, onto))];
  await window.mouse.move(from.x + from.width / 2, from.y + from.height / 2);
  await window.mouse.down();
  await window.mouse.move(to.x + to.width * across, to.y + to.height / 2, { steps: 8 });
  await window.mouse.up();
}
