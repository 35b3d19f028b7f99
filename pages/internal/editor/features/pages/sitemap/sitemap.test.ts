/*
 * Tests the sitemap from page tree to XML, its editing operations, its layout and the details
 * panel of a node. Tree tests build pages, turn them into nodes and compare a compact outline
 * string. Panel tests render into a detached element, imitate typing with focus and blur events,
 * and inspect the calls that a fake service recorded.
 */
import { render } from 'lit';
import { expect, test, vi } from 'vitest';
import { htmlUnescape } from '#common/utils/escaping.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { pressInDialog } from '#editor/testing/press.ts';
import { config, Layout } from './Layout.ts';
import { NodePanel } from './NodePanel.ts';
import { QZ_Node } from './QZ_Node.ts';
import { SitemapTree } from './SitemapTree.ts';
import { GenerateXML, parseXML, sitemapOf } from './sitemap-xml.ts';

globalThis.qz_main = {} as never;

/**
 * Redrawing is replaced by a mock, so the tree operations run without a drawn sitemap.
 */
class Sitemap extends SitemapTree {
  redrawTree = vi.fn();
}

function page(eid: string, children: QZ_Page[] = [], more: Partial<QZ_Page> = {}): QZ_Page {
  // `more` is applied last and can therefore override the name, which otherwise equals the id.
  const made = Object.assign(new QZ_Page(), { eid, pageName: eid }, more);
  made.children.data.push(...children);
  return made;
}

function openSitemap(...pages: QZ_Page[]) {
  const sitemap = new Sitemap();
  sitemap.rootnode = sitemapOf({ id: 'root', title: 'Shop' }, pages);
  // The cast hides that a lookup may find nothing; the folding test relies on getting undefined
  // for a node inside a folded one.
  return { sitemap, node: (id: string) => sitemap.findNodebyID(id) as QZ_Node };
}

/**
 * A root with child a, which has child b, reads `root(a(b))`; siblings are parted by a space.
 */
const outline = ({ id, children: { data } }: QZ_Node): string => (data.length > 0 ? `${id}(${data.map(outline).join(' ')})` : id);

test('the children of a hidden page stand in its place', () => {
  const { node } = openSitemap(page('a'), page('hidden', [page('b'), page('c')], { navHide: true }), page('d'));
  expect(outline(node('root'))).toBe('root(a b c d)');
});

// Each name breaks a different shortcut: quotes and tags need escaping, already escaped text would
// lose a layer if unescaped once too often, and a raw line break in an XML attribute is read back
// as a space. Two round trips show losses that add up.
test.each([`<b>'A' & "B"</b>`, '&amp;lt; 🛒', 'two\nlines'])('the name %s stays itself however often it is written', (pageName) => {
  const { node } = openSitemap(page('a', [], { pageName }));
  const again = parseXML(GenerateXML(parseXML(GenerateXML(node('root')))));
  expect(htmlUnescape(again.getFirstChild()?.name)).toBe(pageName);
});

test('what is folded is not found, stays in the text, and comes back wholly open', () => {
  const { sitemap, node } = openSitemap(page('a', [page('b', [page('c')])]));
  // The inner node is folded first, since b can no longer be looked up once a is folded. Opening a
  // afterwards is expected to open b as well.
  sitemap.CollapseNode(node('b'));
  sitemap.CollapseNode(node('a'));
  expect([outline(node('root')), node('b')]).toEqual(['root(a)', undefined]);
  expect(outline(parseXML(GenerateXML(node('root'))))).toBe('root(a(b(c)))');
  sitemap.ExpandNode(node('a'));
  expect(outline(node('root'))).toBe('root(a(b(c)))');
});

test.each([
  { readonly: true, tree: 'root(a(b(c)) d e)' },
  { readonly: false, tree: 'root(a(b(c) d new))' },
])('read-only $readonly: dropping, adding and deleting leave $tree', async ({ readonly, tree }) => {
  const { sitemap, node } = openSitemap(page('a', [page('b', [page('c')])]), page('d'), page('e'));
  sitemap.readonly = readonly;
  // Dropping a onto its own descendant c must change nothing even when editing is allowed, as it
  // would cut the branch off from the root.
  sitemap.dropNodeUI(node('a'), node('c'));
  sitemap.CollapseNode(node('a'));
  // By now a is folded, so this and the next call check that nodes added to a folded parent join
  // its hidden children: b(c), then d, then new.
  sitemap.dropNodeUI(node('d'), node('a'));
  sitemap.addNodeUI('new', 'a');
  // The deletion waits for its dialog to be answered, so both must run together. A read-only
  // sitemap asks nothing, and there is no button to press.
  await Promise.all([sitemap.deleteNode('e'), readonly || pressInDialog('Delete')]);
  expect(outline(parseXML(sitemap.sitemapData))).toBe(tree);
});

test('in any tree no two nodes touch, none lies outside, and a parent stands over the middle of its children', () => {
  // A fixed seed makes each run build the same 300 trees, so a failing round can be repeated. The
  // first step gives 48271, and its remainder by 60 makes 31 nodes below the first root. The
  // products stay below 2^53 and are exact.
  let seed = 1;
  const random = (count: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % count;
  };
  for (let round = 0; round < 300; round++) {
    const all = [new QZ_Node()];
    for (let count = random(60); count > 0; count--) {
      const child = new QZ_Node();
      // The parent is picked from the nodes made so far, so each tree is connected and has no
      // cycles.
      all[random(all.length)]?.append(child);
      all.push(child);
    }
    const { nodes, width } = new Layout(all[0] as QZ_Node);
    // Children at 0 and 100 require a parent at 50. A leaf falls back to its own position and
    // passes that check; the 0.01 allows for rounding.
    const isWrong = ({ XPos, leftNeighbor: left, children: { data }, ...node }: QZ_Node) =>
      XPos < 0 ||
      XPos + node.width > width ||
      (left && XPos - left.XPos - left.width < config.iSiblingSeparation - 0.01) ||
      Math.abs(((data[0]?.XPos ?? XPos) + (data.at(-1)?.XPos ?? XPos)) / 2 - XPos) > 0.01;
    expect(nodes.filter(isWrong).length, `round ${round}`).toBe(0);
  }
});

test('of two who change the details of one node at once, both keep what they have written', async () => {
  const opened = {
    id: 'a',
    projectId: 'root',
    url: 'https://old.example',
    notes: 'Photos',
    icon: 'sun',
    files: [{ id: '1', name: 'one' }],
  };
  // The colleague's version differs from `opened` in address, notes and files, while the panel
  // still starts from the old one.
  const saved = {
    ...opened,
    url: 'https://new.example',
    notes: 'Photos&lt;br&gt;Prices',
    files: [...opened.files, { id: '2', name: 'two' }],
  };
  const calls = fakeService({ listNode_data: () => [saved], updateNode_data: () => null });
  const pages = { editor: { EDITOR: true } };
  const shown = { nodeData: new Map([['a', opened]]), rootnode: { id: 'root' }, pages, redraw() {}, showPanel() {}, followPages() {} };
  const panel = new NodePanel(shown as never, Object.assign(new QZ_Node(), { id: 'a', name: 'a', url: opened.url }));
  const fields = document.createElement('div');
  render(panel.content(), fields);
  const notes = fields.querySelector('textarea') as HTMLTextAreaElement;
  // Focus and blur frame the typing as they do for a user, between them the value is set.
  notes.dispatchEvent(new FocusEvent('focus'));
  notes.value = 'New photos';
  notes.dispatchEvent(new FocusEvent('blur'));
  await panel.leave();
  // Untouched fields take the colleague's values. The notes were changed by both and are merged:
  // "New" comes from this user, "Prices" from the other.
  expect(calls.at(-1)).toEqual(['updateNode_data', expect.anything(), { ...saved, notes: 'New photos&lt;br&gt;Prices' }]);
});

test('files that arrive after the details were stored or closed belong to the page too, and so does what was chosen meanwhile', async () => {
  vi.spyOn(QZ_PagePool, 'getPage').mockReturnValue(null);
  const calls = fakeService({ listNode_data: () => [], updateNode_data: () => 'success' });
  // Replaced by the resolver of the latest upload, so the test decides when the files arrive.
  let arrive = (_files: object[]) => {};
  const openFileUploadHandler = () =>
    new Promise<object[]>((resolve) => {
      arrive = resolve;
    });
  const use = async () => ({ openFileUploadHandler });
  const shown = { rootnode: { id: 'root' }, pages: { editor: { EDITOR: true, use } }, redraw() {}, followPages() {} };
  const panel = new NodePanel(shown as never, Object.assign(new QZ_Node(), { id: 'a', name: 'a' }));
  const fields = document.createElement('div');
  const draw = () => render(panel.content(), fields);
  // Waiting for the spinner ensures that the upload has begun and `arrive` belongs to it, before
  // the test goes on.
  const add = async () => {
    draw();
    fields.querySelector<HTMLElement>('[aria-label="Add file"]')?.click();
    await vi.waitFor(() => {
      draw();
      expect(fields.querySelector('.qz-spinner')).not.toBeNull();
    }, 30_000);
  };
  const storedFiles = () => (calls.findLast(([method]) => method === 'updateNode_data')?.[2] as { files: { id: string }[] })?.files;
  await add();
  const notes = fields.querySelector('textarea') as HTMLTextAreaElement;
  notes.dispatchEvent(new FocusEvent('focus'));
  notes.value = 'Prices';
  notes.dispatchEvent(new FocusEvent('blur'));
  await panel.keep();
  // The details were already stored by `keep` here, so the file has to be added to what was saved
  // before.
  arrive([{ id: 'one', name: 'one.png' }]);
  await vi.waitFor(() => {
    draw();
    expect(fields.querySelector('#qzNodeFiles')?.textContent).toContain('one.png');
  }, 30_000);
  await add();
  await panel.leave();
  arrive([{ id: 'two', name: 'two.png' }]);
  // After leaving, the panel is no longer drawn, so the last stored record is what counts. It must
  // hold both files, not just the late one.
  await vi.waitFor(() => expect(storedFiles()?.map(({ id }) => id)).toEqual(['one', 'two']), 30_000);
  vi.restoreAllMocks();
});

test('the name in the details follows a colleague who renames the page, unless its user is typing another one', () => {
  const cart = page('a', [], { pageName: 'Cart', folder: true });
  vi.spyOn(QZ_PagePool, 'getPage').mockReturnValue(cart);
  const shown = { rootnode: { id: 'root' }, pages: { editor: { EDITOR: true }, canChangePages: true }, redraw() {} };
  const panel = new NodePanel(shown as never, Object.assign(new QZ_Node(), { id: 'a', name: 'Cart' }));
  const fields = document.createElement('div');
  // Renders again on each call, as the panel would after a change, and returns the current field.
  const nameBox = () => {
    render(panel.content(), fields);
    return fields.querySelector('#sbeditNodeName') as HTMLInputElement;
  };
  nameBox();
  cart.pageName = 'Basket';
  expect(nameBox().value).toBe('Basket');
  // From here the name counts as typed by the user, so the later rename to Bag must not replace
  // Checkout.
  nameBox().dispatchEvent(new FocusEvent('focus'));
  nameBox().value = 'Checkout';
  nameBox().dispatchEvent(new FocusEvent('blur'));
  cart.pageName = 'Bag';
  expect(nameBox().value).toBe('Checkout');
  vi.restoreAllMocks();
});
