/*
 * Tests the writers that know changes, except the one named screen, against random documents. Each
 * answer is made from the writer's own schema, goes through `reply` and `finish`, gets texts as
 * people write them, and is read as a window reads it. One property gives back what `read` told
 * and expects equality; another alters a single line and limits how many values differ. A last
 * test takes a fixed table with equal names through the same steps. In the properties, reading and
 * writing work on copies, so the document compared with stays as it was.
 */
import {
  type Arbitrary,
  array,
  assert,
  asyncProperty,
  boolean,
  constant,
  constantFrom,
  integer,
  oneof,
  record,
  stringMatching,
} from 'fast-check';
import { expect, test } from 'vitest';
import { z } from 'zod';
import { readDiagram } from '#contract/diagram.ts';
import { isRecord } from '#contract/plain-data.ts';
import { readRevised, reviseTable } from '#contract/powerups/boardtable/revising.ts';
import { readSpec, toSpec } from '#contract/powerups/boardtable/spec.ts';
import { readBoardTable } from '#contract/powerups/boardtable.ts';
import { cleanPage } from '#contract/powerups/design.ts';
import { readFloorPlan } from '#contract/powerups/floor-plan.ts';
import { readRegionMap } from '#contract/powerups/region-map.ts';
import { readSheet } from '#contract/powerups/spreadsheet.ts';
import { readStoryboard } from '#contract/powerups/storyboard.ts';
import { readStrategyMap } from '#contract/powerups/strategy-map.ts';
import { readVideo } from '#contract/powerups/video.ts';
import type { ContentWriter } from '../writer.ts';
import { writers } from '../writers.ts';
import { WrongForm } from './lines.ts';

// What the AI is not asked to change comes back as it was. Documents are made of what each kind takes from a model, and then written in as
// people do: with names that occur twice, numbers in names, long texts, line breaks, and fields that the AI knows nothing of.

const names = [
  'Shop',
  'Shop',
  'Room 1 with bath',
  'New Topic',
  '1.5 km',
  'Step 2: pay',
  'Müller & Söhne <Ost>',
  'A | B',
  'a / b',
  '> Top',
  '12',
];
/**
 * The long one has 599 characters: 120 times five, less the last space. Others hold marks such as
 * “|” and “: ” that lines use themselves, so a line split at the wrong place shows as a
 * difference.
 */
const texts = [...names, 'Mon\nTue\n\nWed', 'long '.repeat(120).trim(), ' spaces  inside ', '50 % (2027-03-01)', '-> there', 'ends: '];

/** What patterns ask for. */
const formed = [
  'B2:B9',
  '2024-02-29',
  '2027-03-14',
  '2027-03-14 to 2027-03-16',
  '2027-03-14 09:30 to 11:00',
  '2027-05-03 21:00 to 2027-05-04 02:00',
];

type Schema = { readonly [key: string]: unknown };

/** Any answer of that shape, and longer lists than a model may write. What holds itself does so a few times. */
function answersOf(schema: Schema, most: number, shapes = Object(schema.$defs), depth = 0): Arbitrary<unknown> {
  const { type, properties, items, anyOf, pattern, $ref } = schema;
  // A reference such as “#/$defs/Node” is looked up by its last part, “Node”, among the
  // definitions of the root, which is why `shapes` is handed down. Depth grows here alone, so it
  // counts the references that were followed, not the levels of nesting.
  if (typeof $ref === 'string') return answersOf(shapes[$ref.split('/').at(-1) ?? ''], most, shapes, depth + 1);
  if ('const' in schema) return constant(schema.const);
  // Nobody writes votes or icons.
  if (Array.isArray(schema.enum)) return constantFrom(...schema.enum.filter((each) => each !== 'votes' && each !== 'icon'));
  if (Array.isArray(anyOf)) return oneof(...anyOf.map((each: Schema) => answersOf(each, most, shapes, depth)));
  if (isRecord(properties))
    return record(
      Object.fromEntries(Object.entries(properties).map(([name, each]) => [name, answersOf(each as Schema, most, shapes, depth)])),
    );
  if (type === 'array') {
    // A shape that holds itself through a list ends here: once four references were followed, its
    // lists stay empty.
    if (depth > 3) return constant([]);
    const list = array(answersOf(items as Schema, Math.min(most, 3), shapes, depth), {
      minLength: Number(schema.minItems ?? 0),
      maxLength: most,
    });
    // A long one has the same entries again and again.
    const long = (entries: unknown[]) => Array.from({ length: entries.length && most }, (_, index) => entries[index % entries.length]);
    // Only an outermost list can be stretched, as those within get a `most` of 3 or less. Three
    // entries become 120, each of them there 40 times. An empty list stays empty, which also keeps
    // the remainder from being taken by zero.
    return most > 100 ? list.map(long) : list;
  }
  // Numbers are whole and stay within 0 to 40: a schema with 1 to 12 keeps its range, while one
  // with -180 to 180 gets 0 to 40.
  if (type === 'integer' || type === 'number')
    return integer({ min: Math.max(0, Number(schema.minimum ?? 0)), max: Math.min(40, Number(schema.maximum ?? 40)) });
  if (type === 'boolean') return boolean();
  if (type === 'null') return constant(null);
  if (typeof pattern !== 'string') return constantFrom(...names);
  const fitting = formed.filter((text) => new RegExp(pattern).test(text));
  return fitting.length > 0 ? constantFrom(...fitting) : stringMatching(new RegExp(pattern));
}

/** What an answer has to keep to besides its shape: a model is told of it, and what does not is refused. */
const fittings: Readonly<Record<string, (answer: never) => unknown>> = {
  floorplan: (plan: { readonly rooms: readonly { readonly area: number; readonly furniture?: readonly string[] }[] }) => ({
    ...plan,
    rooms: plan.rooms.map(({ area, furniture = [], ...room }) => ({
      ...room,
      area: area + 8,
      furniture: furniture.map((text) => oneOf(['Armchair', 'Pouf', 'Floor lamp'], text)),
    })),
  }),
  // Only rows of feelings have their texts replaced. “Shop” has four letters and 4 % 4 is 0, so it
  // becomes “delighted”, while “12” becomes “unsure”.
  journey: (map: { readonly rows: readonly { readonly kind: string; readonly cells: readonly (readonly string[])[] }[] }) => ({
    ...map,
    rows: map.rows.map(({ kind, cells, ...row }) => ({
      ...row,
      kind,
      cells:
        kind === 'feelings'
          ? cells.map((cell) => cell.map((text) => oneOf(['delighted', 'content', 'unsure', 'frustrated'], text)))
          : cells,
    })),
  }),
  // Formulas go by the names of quantities.
  simulation: (model: { readonly quantities: readonly { readonly id: string }[] }) => ({
    ...model,
    quantities: [...new Map(model.quantities.map((quantity) => [quantity.id, quantity])).values()],
  }),
};

/** The same one for the same text. */
const oneOf = (choices: readonly string[], { length }: string) => choices[length % choices.length];

const written = /^(?:title|name|label|topic|text|description|note|role|department|owner|item|stage)$/;

/** Changes a document as people do: with their own texts, and what the AI does not know. */
function peopled(value: unknown, pick: () => number): unknown {
  if (Array.isArray(value)) return value.map((each) => peopled(each, pick));
  if (!isRecord(value)) return value;
  // Each replaced text uses up one pick, in the order of the fields: 20 gives texts[20 % 17],
  // which is “New Topic”. Empty texts stay empty and use none.
  const fields = Object.entries(value).map(([name, each]) => [
    name,
    typeof each === 'string' && each !== '' && written.test(name) ? texts[pick() % texts.length] : peopled(each, pick),
  ]);
  return { ...Object.fromEntries(fields), ...('id' in value && { own: { colour: '#12ab34' } }) };
}

/** What a window tells of a document: as it has read it, with the ids that it gives. */
const tellings: Readonly<Record<string, (answered: object) => object>> = {
  // Two fields change their names here, and `unchangedOf` renames those of the reply likewise, as
  // the two could not be compared otherwise.
  tree(answered) {
    const { designType: type, title, nodeData: tree } = Object(answered);
    return { type, title, tree };
  },
  wireframe(answered) {
    const { sections = [], ...screen } = Object(answered);
    const widgets = sections.flatMap(({ rows }: { rows: object[][] }) => rows.flat());
    return { ...screen, accentColor: '#1f2933', widgets: withIds(widgets) };
  },
  board: (layout) => ({ c: withIds(Object(layout).c) }),
  mood: (layout) => ({ c: withIds(Object(layout).c) }),
  flow: readDiagram,
  cloud: readDiagram,
  sequence: readDiagram,
  database: readDiagram,
  table: (rows) => squareOf(rows as unknown[][]),
  boardtable(answered) {
    const { fields, rows } = Object(answered);
    const [head = [], ...others] = squareOf([fields, ...rows]);
    // The head is made as wide as the widest row: two fields above a row of three cells get a
    // third, whose '' becomes a field with an empty name.
    return readSpec({ fields: head.map((field) => field || { name: '' }), rows: others }) ?? {};
  },
  design: (answered) => ({ ...answered, page: cleanPage(Object(answered).page) }),
  floorplan(answered) {
    const { title, ...plan } = Object(answered);
    return { title, ...readFloorPlan(plan) };
  },
  regions: readRegionMap,
  strategy: readStrategyMap,
  spreadsheet: readSheet,
  storyboard(answered) {
    const { characters, customScenes, settings, ...board } = Object(answered);
    return readStoryboard({ ...board, settings: { ...settings, storyboardSettings: { characters, customScenes } } });
  },
  video(answered) {
    const { title, scenes } = Object(answered);
    return { title, ...readVideo({ pages: scenes.map(sceneOf) }) };
  },
};

function squareOf(rows: readonly (readonly unknown[])[]): unknown[][] {
  // A shorter row is filled up with '': [a, b] and [c] become [a, b] and [c, '']. Without rows the
  // maximum is -Infinity, which does no harm as there is nothing to map.
  const width = Math.max(...rows.map(({ length }) => length));
  return rows.map((row) => Array.from({ length: width }, (_, column) => row[column] ?? ''));
}

interface Described {
  readonly heading: string;
  readonly lines: readonly string[];
  readonly say?: string;
}

/**
 * The heading is the largest text and the first: with two lines the sizes are 60, 59 and 58, at
 * heights 0, 80 and 160. Without `say` there is no `vo` at all.
 */
const sceneOf = ({ heading, lines, say }: Described) => ({
  w: 1000,
  h: 500,
  bg: '#ffe27a',
  els: [heading, ...lines].map((text, index) => ({ type: 'text', text, size: 60 - index, y: index * 80 })),
  ...(say && { vo: { text: say } }),
});

const withIds = (things: readonly object[]) => things.map((thing, index) => ({ id: `${index}`, ...thing }));

/**
 * Finds the document in a reply: `generatedDoc` first, with title and language if it has a title,
 * else the first string that begins like a JSON list or object. Where there is none, JSON.parse
 * gets “undefined” and throws, which fails the test.
 */
function contentOf(reply: Record<string, unknown>): unknown {
  const { generatedDoc, codeTitle: title, codeLanguage: language } = reply;
  if (generatedDoc !== undefined) return title ? { title, language, code: generatedDoc } : generatedDoc;
  const json = Object.values(reply).find((each) => typeof each === 'string' && /^[[{]/.test(each));
  return JSON.parse(String(json));
}

/** Some kinds answer the whole document, with the parts that the AI knows, and others only what changes. */
function unchangedOf(
  name: string,
  reply: Record<string, unknown>,
  present: object,
): { readonly answered: unknown; readonly told: unknown } {
  const content = contentOf(reply);
  if (!isRecord(content)) return { answered: content, told: present };
  const { steps, removed, c, from: _, isChanged: __, ...document } = content;
  // An empty list is truthy, so a reply without any step goes this way too, and that is the one
  // expected.
  if (steps) return { answered: steps, told: [] };
  if (removed) return { answered: [removed, c], told: [[], []] };
  if (name === 'table') return { answered: content.rows, told: present };
  const { designType: type, nodeData: tree, ...others } = document;
  const answered = name === 'tree' ? { ...others, type, tree } : document;
  // The keys of the answer choose what is compared, as a present document may hold fields that the
  // writer does not answer.
  return { answered, told: Object.fromEntries(Object.keys(answered).map((key) => [key, Reflect.get(present, key)])) };
}

/** What an answer names by an id is there. */
function referring(answer: unknown): unknown {
  let count = 0;
  const change = (value: unknown, names: RegExp, make: (number: number) => number): unknown =>
    JSON.parse(JSON.stringify(value, (name, each) => (names.test(name) && typeof each === 'number' ? make(each) : each)));
  const named = change(answer, /^id$/, () => ++count);
  // The remainder keeps each reference within the ids given: with three ids, 7 becomes 1 + 7 % 3 =
  // 2. Without ids the answer goes back as it was, since a remainder by 0 would be NaN.
  return count === 0 ? answer : change(named, /^(?:from|to|inside)$/, (number) => 1 + (number % count));
}

const made = async (
  name: string,
  { reply, finish, asked: [asked = 'gentext'] }: ContentWriter,
  answer: unknown,
  picks: readonly number[],
) => {
  const written = reply(referring(fittings[name]?.(answer as never) ?? answer), { asked, data: {} });
  const content = contentOf((await finish?.(written)) ?? written);
  let at = 0;
  const document = peopled(content, () => picks[at++ % picks.length] ?? 0);
  return tellings[name]?.(document as object) ?? document;
};

// The window draws a screen, and tells of it as of a mood board.
const changing = [...writers].filter(([name, { changes }]) => changes && name !== 'screen');

/** All values of a document by where they stand. Links are in no order. */
function leavesOf(value: unknown, path = ''): [string, unknown][] {
  // The whole link becomes its own key, so a link that moves within the list is no change, and one
  // that is altered counts as two: the old key is gone and a new one is there.
  if (path.endsWith('linkDataArray')) return (value as unknown[]).map((link) => [`link ${JSON.stringify(link)}`, true]);
  if (typeof value !== 'object' || value === null) return [[path, value]];
  return Object.entries(value).flatMap(([name, each]) => leavesOf(each, `${path}.${name}`));
}

function countOfChanges(present: unknown, after: unknown): number {
  const [before, now] = [new Map(leavesOf(present)), new Map(leavesOf(after))];
  return [...new Set([...before.keys(), ...now.keys()])].filter((path) => before.get(path) !== now.get(path)).length;
}

// A simulation is written anew as a whole, and only as far as a model can do that.
const cases = changing.flatMap(([name, writer]) => (name === 'simulation' ? [6] : [6, 120]).map((most) => ({ name, writer, most })));
const picked = array(integer({ min: 0, max: 1000 }), { minLength: 50, maxLength: 50 });

test.each(cases)('$name, lists of up to $most: what comes back unchanged leaves all as it was', async ({ name, writer, most }) => {
  const { changes, asked } = writer;
  const answers = answersOf(z.toJSONSchema(writer.answers) as Schema, most);
  await assert(
    asyncProperty(answers, picked, async (answer, picks) => {
      const present = await made(name, writer, answer, picks);
      // `read` gets one copy and `write` another, so a writer that alters either cannot make the
      // comparison agree by accident.
      const [told, given] = [structuredClone(present), structuredClone(present)];
      const wanted = { asked: asked[0] ?? '', present: given, data: {} };
      const written =
        changes?.as === 'lines' ? changes.write(changes.read(told), given) : writer.reply(changes?.read(told, wanted), wanted);
      const { answered, told: before } = unchangedOf(name, (await writer.finish?.(written)) ?? written, present as object);
      expect(answered).toEqual(before);
    }),
    { numRuns: most > 100 ? 2 : 10, endOnFailure: true },
  );
});

test.each(cases)('$name, lists of up to $most: one changed line changes that alone', async ({ name, writer, most }) => {
  const { changes } = writer;
  if (changes?.as !== 'lines') return;
  const answers = answersOf(z.toJSONSchema(writer.answers) as Schema, most);
  await assert(
    asyncProperty(answers, picked, async (answer, picks) => {
      const present = await made(name, writer, answer, picks);
      const { title, lines } = changes.read(structuredClone(present));
      // The look of some cells has no name.
      const named = lines.filter(({ text }) => !text.startsWith('Look of '));
      const line = named[(picks[0] ?? 0) % named.length];
      if (!line) return;
      // The altered line keeps its `of`, so the writer can still tell which part of the document
      // it stood for.
      const write = async (text: string) => {
        const reply = changes.write(
          { title, lines: lines.map((each) => (each === line ? { ...line, text } : each)) },
          structuredClone(present),
        );
        return contentOf((await writer.finish?.(reply)) ?? reply);
      };
      const { text } = line;
      // “New ” goes behind the marks that tell what a line is, because in front of them it could
      // change its kind or level: “# Shop” becomes “# New Shop”, and “from 1 to 2: pays” becomes
      // “from 1 to 2: New pays”. In a wireframe, a line that does not begin with a word and a
      // colon stays as it is.
      const marks = name === 'wireframe' ? /^(\w+: )/ : /^((?:[>#\s]|Character: |Scene: |Row: |\[.\] |(?:answer )?from \d+ to \d+: )*)/;
      const changed = await write(text.replace(marks, '$1New ')).catch((error) => {
        // The model would hear of it.
        if (!(error instanceof WrongForm)) throw error;
      });
      // The comparison is with what the same writing gives for the old text, not with the
      // document, so that only differences made by the new word count.
      if (changed) expect(countOfChanges(await write(text), changed)).toBeLessThan(most > 100 ? 200 : 60);
    }),
    { numRuns: most > 100 ? 1 : 10, endOnFailure: true },
  );
});

test('a table of the board keeps looks, votes and choices; a choice with another word in all of its rows is renamed', () => {
  const table = readBoardTable({
    cols: [
      { id: 'a', name: 'Name', type: 'text' },
      { id: 'b', name: 'Name', type: 'select', options: [{ id: 'o', l: 'Open', t: 4 }] },
      { id: 'v', name: 'Votes', type: 'votes' },
    ],
    rows: ['Ada', 'Ada', 'Lin'].map((name, index) => ({
      id: `r${index}`,
      cells: { a: name, b: 'o', v: [`voter ${index}`] },
      st: { a: { c: '#c62f3c' } },
    })),
  });
  const { changes } = writers.get('boardtable') ?? {};
  if (changes?.as !== 'lines') throw new Error('Its changes are lines');
  // Takes the table the whole way: to its spec, to lines, through the edit, back to a spec, and
  // into a copy of the table by `reviseTable`. The table itself stays, so each result can be
  // compared with it.
  const change = (edit: (text: string, index: number) => string) => {
    const present = JSON.parse(JSON.stringify(toSpec(table)));
    const { title, lines } = changes.read(present);
    const { generatedboardtable } = changes.write(
      { title, lines: lines.map((line, index) => ({ ...line, text: edit(line.text, index) })) },
      present,
    );
    const after = structuredClone(table);
    const spec = readRevised(generatedboardtable);
    if (spec) reviseTable(after, spec);
    return after;
  };
  expect(change((text) => text)).toEqual(table);
  const [first, choice, votes] = table.cols;
  // The table's two first columns have one name.
  expect(change((text, index) => (index === 0 ? text.replace('Name', 'Person') : text))).toEqual({
    ...table,
    cols: [{ ...first, name: 'Person' }, choice, votes],
  });
  // All three rows have the option “o”, so all three lines change. The option keeps its id and
  // `t`, and the cells, which hold only the id, need no change.
  expect(change((text) => text.replace('Open', 'Offen'))).toEqual({
    ...table,
    cols: [first, { ...choice, options: [{ id: 'o', l: 'Offen', t: 4 }] }, votes],
  });
  const [ada, other, lin] = table.rows;
  const painted = { ...table, rows: [ada, other, { ...lin, fill: '#f8d7da' }] };
  expect(change((text) => (text.startsWith('Lin') ? `${text} | colour: #f8d7da` : text))).toEqual(painted);
  // From here on `change` starts from a table with a coloured row, so the last check can take the
  // colour away again.
  Object.assign(table, painted);
  expect(change((text) => text)).toEqual(painted);
  expect(change((text) => text.replace(' | colour: #f8d7da', ''))).toEqual({ ...table, rows: [ada, other, lin] });
});
