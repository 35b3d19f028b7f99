/*
 * Runs tree diagrams in a real browser page and checks them by what a user would see or press.
 * Each test writes its tree in a short notation, which `open` turns into a component with stored
 * data, and compares the result in the same notation through `written`. Changes are polled for,
 * since they may show only some time after the key or click. Some tests put their own parts into
 * the global `qz_main` after opening, before the step that needs them.
 */
import '#styles/index.css';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { nodesOf } from '#contract/powerups/tree.ts';
import { type Seed, treeForm } from '#contract/powerups/tree-diagram.ts';
import { ArtworkController } from '#editor/features/artwork/ArtworkController.ts';
import { editorWindowOperations } from '#editor/main/window.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openPowerUp } from '#editor/testing/open-power-up.ts';
import type { QZ_TreeDiagram_ID } from './QZ_TreeDiagram_ID.ts';

/** Written as "a(b c(d))"; the root comes first. */
const seed = (written: string): Seed => {
  // Brackets become words of their own, and blanks only separate: "a(b c)" gives a, (, b, c, ).
  const words = written.match(/[()]|[^()\s]+/g) ?? [];
  // All levels take from the same `words`, so an inner call goes on where the outer one stopped
  // and ends at its own closing bracket. In "a(b c(d))" the first bracket takes a back off the
  // list and reads b and c for it; the second takes c back and reads d.
  const read = (): Seed[] => {
    const nodes: Seed[] = [];
    for (let word = words.shift(); word && word !== ')'; word = words.shift()) {
      if (word === '(') nodes.push({ ...nodes.pop(), children: read() });
      else nodes.push({ id: word, name: word, children: [] });
    }
    return nodes;
  };
  // Only the first node at the top is used, so an empty text would give a root without a name.
  return { ...read()[0], root: true };
};

/**
 * An empty text stays empty and gives a diagram without a tree. Otherwise the JSON is
 * percent-encoded, which keeps its quotes and angle brackets from breaking the markup around it.
 * Ids equal the names at first, so tests can address a node by the word it was written with.
 */
async function open(written: string, type = 'orgchart') {
  const data = written && encodeURIComponent(JSON.stringify({ treeData: { nodeData: seed(written), theme: 'default' } }));
  const properties = Object.entries({ treeData: data, designType: type }).map(
    ([name, value]) => `<property name="${name}" type="String">${value}</property>`,
  );
  const component = `<component type="QZ_TreeDiagram_ID" eid="k" cid="k" x="20" y="60" w="660" h="320"><settings>${properties.join('')}</settings></component>`;
  const opened = await openPowerUp<QZ_TreeDiagram_ID>(component);
  const diagram = opened.powerUp;
  diagram.openEditor();
  const shape = ({ name, children }: { name: string; children: readonly never[] }): string =>
    name + (children.length > 0 ? `(${children.map(shape).join(' ')})` : '');
  // Undefined while there is no tree; the ids do not show, only the names and the nesting.
  return { ...opened, diagram, written: () => diagram.tree && shape(diagram.tree as never) };
}

// Flavour and tree have to share one entry on the undo stack, so a single undo clears both. The
// second choice proves that the flavours are offered again afterwards.
test('an empty tree offers the flavours; with its first tree one is a single undo step', async () => {
  const { editor, diagram, inside, written } = await open('', '');
  await inside.getByRole('button', { name: /Organisation chart/ }).click();
  await expect.poll(written).toBe('Managing director(Product lead Sales lead Finance lead)');
  expect([diagram.designType, editor.page?.undo.length]).toEqual(['orgchart', 1]);
  QZ_ChangeManager.execUndo();
  await expect.poll(() => [diagram.designType, written()]).toEqual(['', undefined]);
  await inside.getByRole('button', { name: /Site map/ }).click();
  await expect.poll(written).toBe('Home(Products About Contact)');
});

// Tab writes Kim beneath Grace, and the Enter after it ends the name, so the next Enter adds Bo
// behind Kim and Alt+ArrowLeft moves Bo before Kim. Deleting Lin selects its parent Ada. As the
// root, Ada then survives Delete, and a name of blanks leaves the old one in place.
test('people are added, named, moved and removed with the keyboard', async () => {
  const { diagram, inside, written } = await open('Ada(Grace Lin)');
  await inside.getByText('Grace').click();
  await userEvent.keyboard('{Tab}Kim{Enter}');
  await expect.poll(written).toBe('Ada(Grace(Kim) Lin)');
  await userEvent.keyboard('{Enter}Bo{Enter}{Alt>}{ArrowLeft}{/Alt}');
  await expect.poll(written).toBe('Ada(Grace(Bo Kim) Lin)');
  await userEvent.keyboard('{ArrowUp}{F2}Hopper{Enter}{ArrowRight}{Delete}');
  await expect.poll(written).toBe('Ada(Hopper(Bo Kim))');
  expect(diagram.selectedNode?.name).toBe('Ada');
  await userEvent.keyboard('{Delete}{F2}  {Enter}');
  await expect.poll(written).toBe('Ada(Hopper(Bo Kim))');
  expect(nodesOf(diagram.tree)).toHaveLength(4);
  expect(treeForm.read(diagram.treeData)).toMatchObject({ nodeData: { name: 'Ada', root: true } });
});

// The picker is replaced by one that answers at once, so no dialog stands between the click and
// the image.
test('the panel of a node comes back when a picture was picked for it', async () => {
  const { diagram } = await open('Ada(Grace Lin)');
  Object.assign(qz_main, { imageController: { pick: async () => ({ id: 'portrait' }) } });
  await diagram.editNode('Grace');
  await page.getByRole('button', { name: '+ Image' }).click();
  await page.getByRole('button', { name: 'Remove icon/image' }).click();
  await expect.element(page.getByRole('button', { name: '+ Image' })).toBeVisible();
  expect(diagram.selectedId).toBe('Grace');
});

// ArrowRight in the library must not reach the tree, where it would lead from Grace to Lin. Escape
// closes the library alone: the button in the panel of the node is still there.
test('the icons open out of the panel of a node, which stays when they close, with or without a choice', async () => {
  const { editor, diagram } = await open('Ada(Grace Lin)');
  Object.assign(qz_main, { artworkController: new ArtworkController(editor) });
  await diagram.editNode('Grace');
  const [library, button] = [page.getByRole('dialog', { name: 'Choose from the icons' }), page.getByTitle('Pick an icon from the library')];
  await button.click();
  await userEvent.click(library.getByRole('checkbox'));
  await userEvent.keyboard('{ArrowRight}');
  expect(diagram.selectedId).toBe('Grace');
  await userEvent.keyboard('{Escape}');
  await expect.element(library).not.toBeInTheDocument();
  await expect.element(button).toBeVisible();
});

// Zoe lies seven levels beneath the root, too deep for a height of 320, so showing it takes
// scrolling.
test('in focus mode the tree scrolls to a node until all of it shows above the scrollbar', async () => {
  const { editor, diagram } = await open('Ada(Grace(Lin(Kim(Bo(Eve(Max(Zoe)))))) Uma(Ida) Ugo(Tom) Ulf(Jo))');
  Object.assign(editor, { focusComp: diagram });
  diagram.esize = { width: 660, height: 320 };
  diagram.redrawNow();
  const scroller = diagram.ground.querySelector('.qz-scroll') as HTMLElement;
  // The border stands for a scrollbar, which the browser of the tests does not show.
  scroller.style.borderBottom = '16px solid';
  diagram.revealNode('Zoe');
  expect(scroller.scrollTop).toBeGreaterThan(0);
  // A node that is not drawn counts as infinitely low and fails the test. `clientHeight` leaves
  // out the border, so the limit is the upper edge of the imitated scrollbar, with one pixel for
  // rounding.
  const { bottom } = diagram.nodeElement('Zoe')?.getBoundingClientRect() ?? { bottom: Number.POSITIVE_INFINITY };
  expect(bottom).toBeLessThanOrEqual(scroller.getBoundingClientRect().top + scroller.clientHeight + 1);
});

// The path /shop is joined to the origin of the root, whose capitals are kept. Cancelling ends the
// test before a page opens, and the click on the link must not have selected the node.
test('a page opens from its node, once the user has seen the address', async () => {
  const { diagram, inside } = await open('Home(Shop)', 'sitemap');
  Object.assign(qz_main, { openURL: editorWindowOperations.openURL });
  diagram.change('updateNode', { id: 'Home', node: { url: 'HTTPS://example.com' } });
  diagram.change('updateNode', { id: 'Shop', node: { url: '/shop' } });
  await inside.getByRole('button', { name: 'Open HTTPS://example.com/shop' }).click();
  await expect.element(page.getByText('HTTPS://example.com/shop', { exact: true })).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
  expect(diagram.selectedId).toBe('');
});
