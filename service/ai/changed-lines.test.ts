import { expect, test } from 'vitest';
import type { LineChanges } from '#contract/ai/changes.ts';
import type { Diagram } from '#contract/diagram.ts';
import { contentOf, type Journey, changes as journeyChanges } from '#contract/powerups/journey.ts';
import { journeyOf } from '#contract/powerups/journey-steps.ts';
import { diagramOfLines, linesOfDiagram } from './diagram-lines.ts';
import type { Model } from './Model.ts';
import { namedIn } from './naming.ts';
import { changeInPortions } from './portions.ts';
import { writeContent, writers } from './writers.ts';

/** The document after these changes of a model, for a wish. */
async function change(name: string, present: object, changes: LineChanges['changes'], words = '', title: string | null = null) {
  const writer = writers.get(name);
  if (writer?.changes?.as !== 'lines') throw new Error('Its changes are lines');
  const unasked = async () => {
    throw new Error('Nobody asks this of a short one');
  };
  const lines = writer.changes.read(structuredClone(present));
  const asked = {
    words,
    room: 9000,
    ask: async () => ({ title, changes }),
    rewrite: unasked,
    isAboutAll: unasked,
    isSmall: async () => false,
  };
  const { changed } = await changeInPortions(lines, asked);
  const reply = writer.changes.write(changed, structuredClone(present), words);
  return JSON.parse(String(Object.values((await writer.finish?.(reply)) ?? reply)[0]));
}

const shops = [
  { id: 'a', title: 'Shop', description: 'In Oslo', coordinates: [10.75, 59.91], color: '#123456' },
  { id: 'b', title: 'Shop', description: 'In Rome. '.repeat(60), coordinates: [12.5, 41.9] },
];

test('a new place leaves markers with the same name where they are, also where a model writes over one of them', async () => {
  const wanted = { title: 'Shop', description: 'In Vienna', coordinates: [expect.closeTo(16.4, 0), expect.closeTo(48.2, 0)] };
  const { markers } = await change('map', { markers: shops }, [{ do: 'write', id: 1, text: 'Shop | In Vienna' }], 'add Vienna');
  expect(markers).toEqual([shops[0], expect.objectContaining(wanted), shops[1]]);
});

test('a marker with another name stays, unless both names are places', async () => {
  const present = { markers: [shops[0], { id: 'c', title: 'Vienna', coordinates: [16.37, 48.21] }] };
  const { markers } = await change('map', present, [
    { do: 'write', id: 1, text: 'Store | In Oslo' },
    { do: 'write', id: 2, text: 'Graz' },
  ]);
  expect(markers).toMatchObject([
    { title: 'Store', coordinates: shops[0]?.coordinates },
    { title: 'Graz', coordinates: [expect.closeTo(15.4, 0), expect.closeTo(47.1, 0)] },
  ]);
});

test('a region stays where a small model puts the title of the map before it', async () => {
  const regions = [
    { id: 'brazil', name: 'Brazil', value: 20, color: '#16a34a' },
    { id: 'chile', name: 'Chile', value: 9, color: '#f59e0b' },
  ];
  const after = await change(
    'regions',
    { title: 'Regions', regions },
    [
      { do: 'write', id: 3, text: 'Peru | 12' },
      { do: 'write', id: 1, text: 'Regions | Brazil | 20' },
      { do: 'write', id: 2, text: 'Regions | Chile | 9' },
    ],
    'add Peru with 12',
  );
  expect(after.regions).toEqual([...regions, { name: 'Peru', value: 12 }]);
});

test('a circle of 1.5 km stays as large when its colour changes', async () => {
  const circle = { id: 'a', type: 'circle', label: 'Port', coordinates: [4, 52], radiusKm: 1.5, color: '#e5484d' };
  const { shapes } = await change('strategy', { shapes: [circle] }, [{ do: 'write', id: 1, text: 'Circle | Port | 1.5 km | blue' }]);
  expect(shapes).toEqual([{ ...circle, color: '#2563eb' }]);
});

test('a topic that goes takes its relationships along, and one of the same name stays', async () => {
  const nodes = ['Bees', 'Honey', 'New Topic', 'New Topic'].map((label, index) => ({ id: `${index}`, label, weight: 3 }));
  const edges = [1, 2, 3].map((to) => ({ id: `e${to}`, from: '0', to: `${to}`, label: 'make' }));
  const after = await change('graph', { nodes, edges }, [
    { do: 'remove', id: 2 },
    { do: 'write', id: 1, text: 'Wild bees | 3 | make > Honey | make > New Topic | make > New Topic' },
  ]);
  expect(after).toEqual({ nodes: [{ ...nodes[0], label: 'Wild bees' }, nodes[2], nodes[3]], edges: edges.slice(1) });
});

test('in another language topics with one name keep their own relationships', async () => {
  const nodes = ['Bees', 'New Topic', 'New Topic', 'Honey'].map((label, index) => ({ id: `${index}`, label, weight: 3 }));
  const edges = [1, 2, 3].map((to) => ({ id: `e${to}`, from: '0', to: `${to}`, label: 'make' }));
  const after = await change('graph', { nodes, edges }, [
    { do: 'write', id: 1, text: 'Bienen | 3 | machen > Neues Thema | machen > Neues Thema | machen > Honig' },
    { do: 'write', id: 2, text: 'Neues Thema | 3' },
    { do: 'write', id: 3, text: 'Neues Thema | 3' },
    { do: 'write', id: 4, text: 'Honig | 3' },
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
  const after = await change('floorplan', { rooms, items: [], labels: [] }, [{ do: 'write', id: 1, text: 'Zimmer 1 mit Bad: 20 m²' }]);
  expect(after.rooms).toMatchObject([
    { label: 'Zimmer 1 mit Bad', w: 8, h: 10 },
    { label: 'Flur', w: 8, h: 3 },
  ]);
});

test('words about the look of a plan alone need no model', async () => {
  const rooms = [{ id: 'a', label: 'Studio', type: 'office', x: 0, y: 0, w: 8, h: 8 }];
  const present = { title: 'Home', rooms, items: [], labels: [] };
  const noModel = new Proxy({}, { get: () => () => Promise.reject(new Error('The model was asked')) }) as Model;
  const ask = (words: string) =>
    writeContent(noModel, 'floorplan', { words, present, asked: 'QZ_FloorPlan_ID', data: {}, signal: new AbortController().signal });
  const { generatedfloorplan } = await ask('Show it as a blueprint, please');
  expect(JSON.parse(String(generatedfloorplan))).toMatchObject({ theme: 'blueprint', rooms });
  await expect(ask('add a room for sketches')).rejects.toThrow('The model was asked');
});

test('another title of a frame leaves what it shows', async () => {
  const frame = { id: 'a', title: 'One', description: 'Ida **waits**.\n\nIt rains.' };
  for (const text of ['Prologue', 'Prologue | Ida waits. / It rains.']) {
    const { scenes } = await change('storyboard', { scenes: [{ id: 's', frames: [frame] }] }, [{ do: 'write', id: 1, text }]);
    expect(scenes[0].frames).toMatchObject([{ ...frame, title: 'Prologue' }]);
  }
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
    { do: 'write', id: 1, text: 'Home | / | status: Live | sections: Prices, Groups' },
    { do: 'write', id: 2, text: '> Shop | /shop' },
  ]);
  const [child] = nodeData.children;
  expect(nodeData).toMatchObject({ status: 'live', blocks: [blocks[0], { name: 'Groups' }] });
  expect(child).toEqual({ id: 'c', name: 'Shop', url: '/shop', note: '', children: [] });
});

test('rows of a journey come, go and get other names, with all that they hold', async () => {
  const step = { does: 'Looks', meets: [{ label: 'Cart', icon: 'cart' }], hinders: 'Rain', idea: 'A roof', feels: 1 };
  const present = journeyOf([{ ...step, stage: 'Find' }]);
  journeyChanges.settitle(present, { stageName: 'Shop' });
  const [does, meets] = present.sections;
  const after: Journey = await change('journey', present, [
    { do: 'write', id: 6, text: 'Row: Was sie tun' },
    { do: 'remove', id: 9 },
    { do: 'add', after: 10, text: 'Row: Costs' },
    { do: 'add', after: 5, text: 'Costs: 5 €' },
  ]);
  expect(after.sections.map(({ name }) => name)).toEqual(['Was sie tun', 'What they meet', 'How it feels', 'What we could do', 'Costs']);
  expect(after.sections.slice(0, 2)).toEqual([{ ...does, name: 'Was sie tun' }, meets]);
  expect(contentOf(Object.values(after.sections.at(-1)?.items ?? {})[0])).toBe('<p>5 €</p>');
});

test('a cell that speaks of another row of a journey is about that row', async () => {
  const present = journeyOf([{ stage: 'Pay', does: 'Looks', meets: [], hinders: 'Rain', idea: '', feels: 1 }]);
  const [does] = present.sections;
  const after: Journey = await change('journey', present, [
    { do: 'add', after: 10, text: 'Row: Costs' },
    { do: 'write', id: 1, text: 'Costs: 5 €' },
  ]);
  expect(after.sections[0]).toEqual(does);
  expect(contentOf(Object.values(after.sections.at(-1)?.items ?? {})[0])).toBe('<p>5 €</p>');
});

test('a new title of a mind map stands in its middle', async () => {
  const root = { id: 'r', topic: 'Bees', children: [] };
  expect((await change('mindmap', { nodeData: root }, [], '', 'Bienen')).nodeData).toEqual({ ...root, topic: 'Bienen' });
});

test('where a wish names what is to go, a model that counts wrongly takes away that', async () => {
  const options = ['Bear', 'School', 'Film', 'Book'];
  expect((await change('wheel', { title: '', options }, [{ do: 'remove', id: 2 }], 'without the bear')).options).toEqual(options.slice(1));
  const more = [1, 2, 3].map((id) => ({ do: 'remove' as const, id }));
  expect((await change('wheel', { title: '', options }, more, 'without the bear')).options).toEqual(options.slice(1));
});

test('a model that counts one line too many has renamed the first alone; two lines may trade places', async () => {
  const options = ['Bear', 'School', 'Film', 'Book'];
  const moved = ['Prologue', 'Bear', 'School', 'Film'].map((text, index) => ({ do: 'write' as const, id: index + 1, text }));
  expect((await change('wheel', { title: '', options }, moved)).options).toEqual(['Prologue', ...options.slice(1)]);
  const traded = ['School', 'Bear'].map((text, index) => ({ do: 'write' as const, id: index + 1, text }));
  expect((await change('wheel', { title: '', options }, traded)).options).toEqual(['School', 'Bear', 'Film', 'Book']);
});

test.each([
  [['Row: Doing', 'Row: Feeling', 'Feeling: Happy'], 'Remove the row Feeling', [1, 2]],
  [['Kitchen: 12 m²', 'Room 1 with bath: 16 m²'], 'Room 1 with bath: 20 m²', [1]],
  [['> Nora Petrov | Sales', '> Jim Ortega | Sales'], 'Nora Petrov goes, and Jim follows her', [0, 1]],
  [['Honey', 'Wax'], 'remove all but Honey', []],
  [['Honey', 'Wax'], 'add a topic about trees', []],
])('%j: "%s" names %j', (texts, words, named) => {
  const lines = texts.map((text) => ({ text }));
  expect(Array.from(namedIn(lines, words), (line) => lines.indexOf(line))).toEqual(named);
});

test('told to add a row, a model that also writes over what nobody speaks of has only added it', async () => {
  const { options } = await change(
    'wheel',
    { title: '', options: ['Pays by card', 'Happy'] },
    [
      { do: 'add', after: 2, text: 'Ideas' },
      { do: 'write', id: 1, text: 'Tries on the shoes' },
    ],
    'Add a row with ideas',
  );
  expect(options).toEqual(['Pays by card', 'Happy', 'Ideas']);
});

test('a small model that changes what a wish does not name is shown only what it names', async () => {
  const lines = ['Honey', 'Wax', 'Wasp'].map((text) => ({ text }));
  const shown: string[][] = [];
  const { changed } = await changeInPortions(
    { title: '', lines },
    {
      words: 'rename Wasp to Hornet',
      room: 900,
      isSmall: async () => true,
      isAboutAll: async () => false,
      rewrite: async (all) => all,
      async ask(_, seen) {
        shown.push(Array.from(seen, ({ text }) => text));
        return { title: null, changes: [{ do: 'write', id: seen.size > 1 ? 1 : 3, text: 'Hornet' }] };
      },
    },
  );
  expect(shown).toEqual([['Honey', 'Wax', 'Wasp'], ['Wasp']]);
  expect(changed.lines.map(({ text }) => text)).toEqual(['Honey', 'Wax', 'Hornet']);
});

test('lines to which a small model gives one and the same text stay, and are said to be left', async () => {
  const lines = ['Brazil', 'Chile', 'Peru', 'Cuba'].map((text) => ({ text }));
  const written = ['Regions', 'Regions', 'Perú', 'Regions'].map((text) => ({ text }));
  const { changed, left } = await changeInPortions(
    { title: '', lines },
    {
      words: 'in Spanish',
      room: 900,
      isSmall: async () => true,
      isAboutAll: async () => true,
      rewrite: async () => ({ title: '', lines: written }),
      ask: async () => ({ title: null, changes: [{ do: 'write', id: 1, text: 'Regions' }] }),
    },
  );
  expect(changed.lines.map(({ text }) => text)).toEqual(['Brazil', 'Chile', 'Perú', 'Cuba']);
  expect(left).toEqual([lines[0], lines[1], lines[3]]);
});

test('a translation that only repeats what is there is none', async () => {
  const lines = ['Shop', 'Harbour'].map((text) => ({ text }));
  const changes = lines.map(({ text }, index) => ({ do: 'write' as const, id: index + 1, text }));
  const result = await changeInPortions(
    { title: 'Ours', lines },
    {
      words: 'in German',
      room: 900,
      isSmall: async () => true,
      isAboutAll: async () => true,
      rewrite: async (all) => all,
      ask: async () => ({ title: 'Unsere', changes }),
    },
  );
  expect(result).toEqual({ changed: { title: 'Ours', lines }, left: lines });
});

test('what is taken away and written again beside it stays the same thing', async () => {
  const tree = { id: 'r', name: 'Ada', children: [{ id: 'k', name: 'Kim', role: 'Design', backgroundColor: '#d8f0e5', children: [] }] };
  const { nodeData } = await change('tree', { type: 'orgchart', title: '', tree }, [
    { do: 'remove', id: 2 },
    { do: 'add', after: 1, text: '> Kim | Design | Leaving' },
  ]);
  expect(nodeData.children).toEqual([{ ...tree.children[0], status: 'leaving' }]);
});

test('the title of a design is its largest text, whichever way a small model says what becomes of it', async () => {
  const text = (id: string, words: string, y: number, size: number) => ({
    id,
    type: 'text',
    text: words,
    x: 100,
    y,
    w: 800,
    h: size,
    size,
  });
  const disc = { id: 'c', type: 'shape', shape: 'ellipse', x: 600, y: 100, w: 300, h: 300, fill: '#ffc145' };
  const els = [disc, text('a', 'Concert', 400, 90), text('b', '12 June', 520, 40)];
  const present = { title: '', page: { id: 'p', w: 1000, h: 1000, bg: '#ffffff', els } };
  const { changes } = writers.get('design') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  expect(changes.named?.(present, 'a smaller title, and "Free" as the subtitle')).toBe(
    'a smaller title (now “Concert”), and "Free" as the subtitle (now “12 June”)',
  );
  const named = await change('design', present, [], 'call the title Recital', 'Recital');
  expect([named.title, named.page.els[1].text]).toEqual(['', 'Recital']);
  const moved = await change('design', present, [{ do: 'move', id: 2, after: 0 }], 'the title to the top');
  expect(moved.page.els.map(({ y }: { y: number }) => y)).toEqual([100, 60, 520]);
  const red = await change('design', present, [{ do: 'write', id: 1, text: 'shape: red circle | colour: red' }]);
  expect(red.page.els[0]).toMatchObject({ shape: 'ellipse', fill: '#e5484d' });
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
  const { page } = await change('design', present, [{ do: 'write', id: 1, text: 'Summer concert | size: 14' }]);
  const [title, date, place] = page.els;
  expect([title.size, title.y + title.h <= date.y, date.y + date.h <= place.y, place.y]).toEqual([140, true, true, 850]);
});
