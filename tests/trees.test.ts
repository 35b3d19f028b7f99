/*
 * Builds an organisation chart in two windows on one service and then shows it to a visitor. Most
 * steps act in one window and are checked in the other through `written`, which reads the stored
 * tree, or `node`, which finds what is drawn. The difference matters for folding, which changes
 * the drawing but not the tree. The steps build on each other, so the tree named `moved` is what
 * undo and the visitor are measured against.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { boxOf } from './harness/box-of.ts';
import { openEditor, openProject } from './harness/open-project.ts';
import { openStranger } from './harness/open-stranger.ts';
import { photograph } from './harness/photograph.ts';
import { save } from './harness/save.ts';
import { startApplication } from './harness/start-application.ts';
import { typeInField } from './harness/type-in-field.ts';

const empty = '<component type="QZ_TreeDiagram_ID" eid="k" cid="k" x="20" y="60" w="660" h="320"><settings></settings></component>';

const inside = (window: Page) => window.locator('#k');
/**
 * Exact, because `Lin` would otherwise also find `Lin Wei`.
 */
const node = (window: Page, name: string) => inside(window).getByRole('treeitem', { name, exact: true });
/** The tree as it is stored, such as "Ada(Grace Lin)". */
const written = (window: Page) =>
  window.evaluate(() => {
    type Node = { name: string; children: Node[] };
    const shape = ({ name, children }: Node): string => name + (children.length > 0 ? `(${children.map(shape).join(', ')})` : '');
    // `tree` is read by name, as the general type of a component does not have it. The empty
    // object keeps `Reflect.get` from throwing while there is no such component, and the result is
    // then an empty string.
    const tree = Reflect.get(qz_main.editorController?.page?.getComponentByCID('k') ?? {}, 'tree');
    return tree ? shape(tree) : '';
  });

test('an organisation is drawn by two people at once, from a table and from the keyboard; a visitor folds it and changes nothing', async () => {
  const app = await startApplication({ settings: { QZ_AI: 'off' } });
  const { editor: one, user, project } = await openProject(app, [empty]);
  const second = await startApplication({ serviceUrl: await app.serviceUrl() });
  await second.page('signin');
  const two = await openEditor(second, user, project);
  await inside(one)
    .getByRole('button', { name: /Organisation chart/ })
    .click();
  // Chosen in the first window and read in the second, so the starting tree has travelled.
  await expect.poll(() => written(two)).toBe('Managing director(Product lead, Sales lead, Finance lead)');
  await node(one, 'Managing director').dblclick();
  await typeInField(one, 'Ada Byron\n');
  await node(one, 'Sales lead').click();
  // Tab gives the selected node a child and Enter gives that child a sibling, so Grace and Lin
  // both end up under Sales lead.
  await one.keyboard.press('Tab');
  await typeInField(one, 'Grace\n');
  await one.keyboard.press('Enter');
  await typeInField(one, 'Lin\n');
  await expect.poll(() => written(two)).toBe('Ada Byron(Product lead, Sales lead(Grace, Lin), Finance lead)');
  await node(one, 'Grace').click();
  await one.getByRole('toolbar', { name: 'Node' }).getByRole('button', { name: 'Edit' }).click();
  await one.getByLabel('Role').fill('Account manager');
  await one.getByRole('button', { name: '#fff0c2' }).click();
  await photograph(one, 'panel');
  await one.keyboard.press('Escape');
  await expect.poll(() => node(two, 'Grace').getByText('Account manager').count()).toBe(1);

  // While one drags the branch, the other renames somebody in it.
  await inside(two).dblclick({ position: { x: 80, y: 20 } });
  await typeInField(two, 'Who is who\n');
  await expect.poll(() => inside(one).getByRole('heading', { name: 'Who is who' }).count()).toBe(1);
  const from = node(one, 'Sales lead');
  await from.hover();
  await one.mouse.down();
  const target = await boxOf(node(one, 'Product lead'));
  // Moves in six steps, so that the page sees a drag rather than a jump, to a point 8 pixels below
  // the upper edge of Product lead.
  await one.mouse.move(target.x + target.width / 2, target.y + 8, { steps: 6 });
  // The button of the mouse is still held in the first window, so this change arrives in the
  // middle of the drag.
  await node(two, 'Lin').dblclick();
  await typeInField(two, 'Lin Wei\n');
  await photograph(one, 'drag');
  await one.mouse.up();
  // Has both changes: the branch hangs under Product lead, and Lin keeps the new name although the
  // drag began before it.
  const moved = 'Ada Byron(Product lead(Sales lead(Grace, Lin Wei)), Finance lead)';
  for (const window of [one, two]) await expect.poll(() => written(window)).toBe(moved);
  await node(one, 'Product lead').hover();
  await node(one, 'Product lead').getByRole('button', { name: /Fold/ }).click();
  await expect.poll(() => node(one, 'Sales lead').count()).toBe(0);
  // Folding belongs to the window in which it is done, so the colleague still sees the branch.
  await expect.poll(() => node(two, 'Sales lead').count()).toBe(1);
  await photograph(one, 'org');

  // Each manager gets up to six people: 1 to 6 report to Person 0, Person 7 to Person 1, and
  // Person 59 to Person 9, as 58 / 6 rounds down to 9. Person 0 has no manager and becomes the
  // root.
  const people = Array.from(
    { length: 60 },
    (_, index) => `Person ${index},Engineer,${index ? `Person ${Math.floor((index - 1) / 6)}` : ''}`,
  );
  await one.getByRole('complementary').getByRole('button', { name: 'Import', exact: true }).click();
  await photograph(one, 'import');
  await one
    .getByRole('dialog')
    .locator('textarea')
    .fill(['Name,Role,Manager', ...people].join('\n'));
  await one.getByRole('button', { name: 'Continue' }).click();
  await one.getByText('60 people').waitFor();
  await photograph(one, 'preview');
  await one.getByRole('button', { name: 'Replace the tree' }).click();
  await expect.poll(() => inside(two).getByRole('treeitem').count()).toBe(60);
  await photograph(one, 'people');
  // One undo takes back the whole import, and in both windows.
  await one.keyboard.press('Control+z');
  for (const window of [one, two]) await expect.poll(() => written(window)).toBe(moved);

  // The visitor gets the project from the service, so it is saved and shared before the address is
  // opened.
  await save(one);
  await (await app.service())
    .manager<QZ_ProjectManager>('QZ_ProjectManager', user)
    .updateProjectPublic(user, { id: project.id, share: true }, null);
  const stranger = await openStranger();
  await stranger.goto(`${await app.serviceUrl()}view/${project.id}`);
  await node(stranger, 'Product lead').waitFor();
  await photograph(stranger, 'visitor');
  await node(stranger, 'Product lead').hover();
  await node(stranger, 'Product lead').getByRole('button', { name: /Fold/ }).click();
  await expect.poll(() => node(stranger, 'Sales lead').count()).toBe(0);
  await node(stranger, 'Finance lead').click();
  // Delete and Tab change the tree in an editor, where Tab adds a child; for a visitor the
  // selected node must stay as it is.
  await stranger.keyboard.press('Delete');
  await stranger.keyboard.press('Tab');
  await expect.poll(() => written(stranger)).toBe(moved);
});
