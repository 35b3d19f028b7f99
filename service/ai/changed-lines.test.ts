/*
 * Applies line changes to stored documents such as maps, graphs and journeys, and compares the
 * outcome with what has to survive, such as ids, coordinates and links. `change` goes the whole
 * way: the writer reads the document as lines, `changeLines` alters these, and the writer puts
 * them into the document again. The test of the sequence diagram leaves the writers out and calls
 * the functions for diagram lines itself. Line numbers in the changes start at 1 and mean the
 * lines as they were before any change.
 */
import { expect, test } from 'vitest';
import type { LineChange } from '#contract/ai/changes.ts';
import type { Diagram } from '#contract/diagram.ts';
import { contentOf, type Journey, changes as journeyChanges } from '#contract/powerups/journey.ts';
import { journeyOf } from '#contract/powerups/journey-steps.ts';
import { diagramOfLines, linesOfDiagram } from './diagram-lines.ts';
import { changeLines } from './lines.ts';
import { writers } from './writers.ts';

/** The document after these changes of a model. */
async function change(name: string, present: object, changes: readonly LineChange[], title?: string) {
  const writer = writers.get(name);
  if (writer?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  // Reading and writing each get a copy of their own, so nothing done to one reaches the other, or
  // the `present` that a test compares with afterwards.
  const changed = changeLines(writer.changes.read(structuredClone(present)), changes, title);
  const reply = writer.changes.write(changed, structuredClone(present));
  // `finish` is optional, and without it the reply counts as it is. The document is taken from the
  // first value of the reply, which has to be JSON text.
  return JSON.parse(String(Object.values((await writer.finish?.(reply)) ?? reply)[0]));
}

const shops = [
  { id: 'a', title: 'Shop', description: 'In Oslo', coordinates: [10.75, 59.91], color: '#123456' },
  { id: 'b', title: 'Shop', description: 'In Rome. '.repeat(60), coordinates: [12.5, 41.9] },
];

test('a marker with another name stays, unless both names are places', async () => {
  const present = { markers: [shops[0], { id: 'c', title: 'Vienna', coordinates: [16.37, 48.21] }] };
  const { markers } = await change('map', present, [
    { do: 'write', line: 1, text: 'Store | In Oslo' },
    { do: 'write', line: 2, text: 'Graz' },
  ]);
  // "Store" is no place, so the marker keeps its coordinates, while Vienna has to move to Graz.
  // With 0 digits, `closeTo` accepts a difference of less than 0.5 degrees.
  expect(markers).toMatchObject([
    { title: 'Store', coordinates: shops[0]?.coordinates },
    { title: 'Graz', coordinates: [expect.closeTo(15.4, 0), expect.closeTo(47.1, 0)] },
  ]);
});

test('a circle of 1.5 km stays as large when its colour changes', async () => {
  const circle = { id: 'a', type: 'circle', label: 'Port', coordinates: [4, 52], radiusKm: 1.5, color: '#e5484d' };
  // The line repeats the radius and changes just the colour. As `toEqual` compares the whole
  // shape, a radius rounded to 1 or 2 km would fail here, and so would a lost id or centre.
  const { shapes } = await change('strategy', { shapes: [circle] }, [{ do: 'write', line: 1, text: 'Circle | Port | 1.5 km | blue' }]);
  expect(shapes).toEqual([{ ...circle, color: '#2563eb' }]);
});

test('a topic that goes takes its relationships along, and one of the same name stays', async () => {
  const nodes = ['Bees', 'Honey', 'New Topic', 'New Topic'].map((label, index) => ({ id: `${index}`, label, weight: 3 }));
  const edges = [1, 2, 3].map((to) => ({ id: `e${to}`, from: '0', to: `${to}`, label: 'make' }));
  // The first line still names Honey, which the other change removes: that mention must not bring
  // the topic back. The two mentions of "New Topic" have to find nodes 2 and 3, one each, so that
  // edges `e2` and `e3` both remain.
  const after = await change('graph', { nodes, edges }, [
    { do: 'remove', line: 2 },
    { do: 'write', line: 1, text: 'Wild bees | 3 | make > Honey | make > New Topic | make > New Topic' },
  ]);
  expect(after).toEqual({ nodes: [{ ...nodes[0], label: 'Wild bees' }, nodes[2], nodes[3]], edges: edges.slice(1) });
});

test('in another language topics with one name keep their own relationships', async () => {
  const nodes = ['Bees', 'New Topic', 'New Topic', 'Honey'].map((label, index) => ({ id: `${index}`, label, weight: 3 }));
  const edges = [1, 2, 3].map((to) => ({ id: `e${to}`, from: '0', to: `${to}`, label: 'make' }));
  // Every name and label changes at once, so names alone cannot tell which edge is which. The ids
  // and ends of all three edges must still come out as they were, with just the label replaced.
  const after = await change('graph', { nodes, edges }, [
    { do: 'write', line: 1, text: 'Bienen | 3 | machen > Neues Thema | machen > Neues Thema | machen > Honig' },
    { do: 'write', line: 2, text: 'Neues Thema | 3' },
    { do: 'write', line: 3, text: 'Neues Thema | 3' },
    { do: 'write', line: 4, text: 'Honig | 3' },
  ]);
  expect(after.nodes.map(({ label }: { label: string }) => label)).toEqual(['Bienen', 'Neues Thema', 'Neues Thema', 'Honig']);
  expect(after.edges).toEqual(edges.map((edge) => ({ ...edge, label: 'machen' })));
});

test('a way between things with one name stays between them when it gets other words', () => {
  const nodes = ['Shop', 'Shop', 'Bank'].map((text, index) => ({ key: `${index}`, text }));
  const links = [
    { from: '0', to: '2', text: 'Pays' },
    { from: '1', to: '2', text: 'Asks' },
  ];
  const before = { diagramType: 'sequence', title: '', nodeDataArray: nodes, linkDataArray: links } as unknown as Diagram;
  const { title, lines } = linesOfDiagram(before);
  // The spread keeps whatever else a line carries besides its text. Both shops are called "Laden"
  // afterwards, so the text alone could not say which of them pays and which asks.
  const changed = lines.map((line) => ({ ...line, text: line.text.replace('Pays', 'Zahlt').replaceAll('Shop', 'Laden') }));
  const after = diagramOfLines({ title, lines: changed }, before);
  expect(after.linkDataArray).toEqual([{ ...links[0], text: 'Zahlt' }, links[1]]);
  expect(after.nodeDataArray.map(({ text }) => text)).toEqual(['Laden', 'Laden', 'Bank']);
});

test('the size of a room stands behind its name, whatever numbers that has', async () => {
  const rooms = [
    { id: 'a', label: 'Zimmer 1 mit Bad', type: 'bedroom', x: 0, y: 0, w: 8, h: 8 },
    { id: 'b', label: 'Flur', type: 'hallway', x: 0, y: 8, w: 8, h: 3 },
  ];
  const after = await change('floorplan', { rooms, items: [], labels: [] }, [{ do: 'write', line: 1, text: 'Zimmer 1 mit Bad: 20 m²' }]);
  // The 1 in the name must not be read as the size. 8 by 10 makes 80 squares for 20 m², four to
  // each square metre, so the room had 16 m² before; its width stays and its height grows from 8
  // to 10. The hallway is compared by size alone, not by where it stands.
  expect(after.rooms).toMatchObject([
    { label: 'Zimmer 1 mit Bad', w: 8, h: 10 },
    { label: 'Flur', w: 8, h: 3 },
  ]);
});

test('a tree tells and takes all that its panel has', async () => {
  const blocks = [{ id: 'x', name: 'Prices', background: '#fff' }];
  const tree = {
    id: 'r',
    name: 'Home',
    url: '/',
    status: 'draft',
    blocks,
    children: [{ id: 'c', name: 'Shop', url: '/shop', note: 'Old', children: [] }],
  };
  const { nodeData } = await change('tree', { type: 'sitemap', title: '', tree }, [
    { do: 'write', line: 1, text: 'Home | / | status: Live | sections: Prices, Groups' },
    { do: 'write', line: 2, text: '> Shop | /shop' },
  ]);
  const [child] = nodeData.children;
  expect(nodeData).toMatchObject({ status: 'live', blocks: [blocks[0], { name: 'Groups' }] });
  // The new line of the shop says nothing of a note, and that empties the old one: a part left out
  // of a written line is not kept. The id, which no line shows, stays.
  expect(child).toEqual({ id: 'c', name: 'Shop', url: '/shop', note: '', children: [] });
});

test('rows of a journey come, go and get other names, with all that they hold', async () => {
  const step = { does: 'Looks', meets: [{ label: 'Cart', icon: 'cart' }], hinders: 'Rain', idea: 'A roof', feels: 1 };
  const present = journeyOf([{ ...step, stage: 'Find' }]);
  journeyChanges.settitle(present, { stageName: 'Shop' });
  // Taken from `present` before the change. They are still the old rows afterwards, as `change`
  // works on copies.
  const [does, meets] = present.sections;
  const after: Journey = await change('journey', present, [
    { do: 'write', line: 7, text: 'Row: Was sie tun' },
    { do: 'remove', line: 10 },
    { do: 'add', after: 11, text: 'Row: Costs' },
    { do: 'add', after: 6, text: 'Costs: 5 €' },
  ]);
  expect(after.sections.map(({ name }) => name)).toEqual(['Was sie tun', 'What they meet', 'How it feels', 'What we could do', 'Costs']);
  // A row with another name keeps its items, and the row after it is untouched.
  expect(after.sections.slice(0, 2)).toEqual([{ ...does, name: 'Was sie tun' }, meets]);
  expect(contentOf(Object.values(after.sections.at(-1)?.items ?? {})[0])).toBe('<p>5 €</p>');
});

test('a new title of a mind map stands in its middle', async () => {
  const root = { id: 'r', topic: 'Bees', children: [] };
  // No line changes here: the title alone has to reach the topic of the root, which keeps its id.
  expect((await change('mindmap', { nodeData: root }, [], 'Bienen')).nodeData).toEqual({ ...root, topic: 'Bienen' });
});

test('a larger title of a design covers nothing, and moves only what is in its way', async () => {
  const text = (id: string, words: string, y: number) => ({
    id,
    type: 'text',
    text: words,
    x: 100,
    y,
    w: 800,
    h: 100,
    size: 80,
    color: '#111111',
  });
  const present = {
    page: {
      id: 'p',
      w: 1000,
      h: 1000,
      bg: '#ffffff',
      els: [text('a', 'Summer concert', 300), text('b', '12 June', 420), text('c', 'Town hall', 850)],
    },
  };
  // A size in a line is a percentage of the page's height: 14 on a page of 1000 gives 140, where
  // the title had 80.
  const { page } = await change('design', present, [{ do: 'write', line: 1, text: 'Summer concert | size: 14' }]);
  const [title, date, place] = page.els;
  expect([title.size, title.y + title.h <= date.y, date.y + date.h <= place.y, place.y]).toEqual([140, true, true, 850]);
});
