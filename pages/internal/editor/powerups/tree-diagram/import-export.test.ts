/*
 * Tests reading and writing trees together. Fixed examples check how each notation is understood,
 * random trees check that an export can be read back, and large inputs check that reading stays
 * quick. Most comparisons go through shape, which sees names and nesting but no other field. The
 * last test covers what is left out when a tree is stored.
 */
import fastCheck from 'fast-check';
import Papa from 'papaparse';
import { expect, test } from 'vitest';
import { parseDelimited } from '#common/utils/csv.ts';
import { normalizeNode, type Seed, serializeNode } from '#contract/powerups/tree-diagram.ts';
import { flavours } from '#contract/powerups/tree-flavours.ts';
import { timeWorked } from '#editor/testing/time-worked.ts';
import { buildExport } from './export/formats.ts';
import { pruneTree, type TreeImportProblem } from './import/imported.ts';
import { readTreeSource } from './import/read-tree-source.ts';
import { findWbsColumn } from './import/tables.ts';

/**
 * Writes a tree as one line: a root A with the children B and D, where B has a child C, gives
 * A(B(C), D).
 */
const shape = ({ name = '', children = [] }: Seed): string => name + (children.length > 0 ? `(${children.map(shape).join(', ')})` : '');
/**
 * The word before the colon is the flavour that the reader found in the text, or "any" where it
 * found none.
 */
const read = (text: string, file?: string) => {
  const { root, flavor } = readTreeSource(text, file);
  return `${flavor ?? 'any'}: ${shape(root)}`;
};

// The third value is the name of the file, empty for a pasted text. Several heads need a root
// above them, which is called after the file, or Project for outline codes. Gaps don't lose a row:
// a manager without a row gets a node, 2.1.1 goes beneath 2 when 2.1 is missing, and a row without
// a code goes beneath the one before. Two who manage each other must still end in a tree.
test.each<[string, text: string, file: string, tree: string]>([
  [
    'people by their managers',
    'Name,Title,Reports to\nAda,Director,\nGrace,Engineer,Ada\nLin,Tester,Grace',
    '',
    'orgchart: Ada(Grace(Lin))',
  ],
  ['a head whose role is "Manager"', 'Ada,Manager,\nGrace,Engineer,Ada\nLin,Tester,Ada', '', 'orgchart: Ada(Grace, Lin)'],
  [
    'people who are called by their jobs',
    'ID,Job title,Reports to\n1,Director,\n2,Engineer,1\n3,Tester,1',
    '',
    'orgchart: Director(Engineer, Tester)',
  ],
  ['two who are each other’s manager', 'Name,Manager\nAda,Grace\nGrace,Ada', '', 'orgchart: Grace(Ada)'],
  ['equal names, told apart by ids', 'ID,Name,Manager ID\n1,Kim,\n2,Kim,1\n3,Lin,2', '', 'orgchart: Kim(Kim(Lin))'],
  ['a manager without a row', 'Name,Manager\nAda,Eve\nGrace,Eve', '', 'orgchart: Eve(Ada, Grace)'],
  ['several heads', 'Name,Manager\nAda,\nGrace,', 'Team.csv', 'orgchart: Team(Ada, Grace)'],
  ['outline codes', 'WBS,Task\n1,Plan\n1.1,Ask\n2,Build\n2.1.1,Saw', '', 'wbs: Project(Plan(Ask), Build(Saw))'],
  ['outline codes without a header', 'Plan\t1\nAsk\t1.1\nBuild\t1.2\nnoted\t', '', 'wbs: Plan(Ask, Build(noted))'],
  ['phases that end with 0', 'WBS,Task\n1.0,Plan\n1.1,Ask\n2.0,Build\n2.1,Saw', '', 'wbs: Project(Plan(Ask), Build(Saw))'],
  ['a name that is also a number', 'ID,Name,Manager ID\n1,Ada,\n2,1,1\n3,2,2', '', 'orgchart: Ada(1(2))'],
  ['a line manager', 'Employee;Line manager;Office\nAda;;Bern\nGrace;Ada;Bern\nLin;Grace;Wien', '', 'orgchart: Ada(Grace(Lin))'],
  ['another language', 'Mitarbeiter,Vorgesetzter,Ort\nAda,,Bern\nGrace,Ada,Bern\nLin,Ada,Wien', '', 'orgchart: Ada(Grace, Lin)'],
  ['numbers of staff', 'Nr;Vorname;Leitung\n101;Ada;\n102;Grace;101\n103;Lin;102', '', 'orgchart: Ada(Grace(Lin))'],
  [
    'first and last names',
    'First name,Last name,Reports to,Title\nAda,Byron,,Head\nGrace,Hopper,Ada Byron,Dev\nLin,Wu,"Hopper, Grace",Dev\nAda,Wu,Hopper,Dev',
    '',
    'orgchart: Ada Byron(Grace Hopper(Lin Wu, Ada Wu))',
  ],
  [
    'names in two columns of another language',
    'Sukunimi;Etunimi;Esimies\nByron;Ada;\nHopper;Grace;Ada Byron\nWu;Lin;Ada Byron',
    '',
    'orgchart: Ada Byron(Grace Hopper, Lin Wu)',
  ],
  ['last names called "Name"', 'Nr;Name;Vorname;Leitung\n101;Byron;Ada;\n102;Hopper;Grace;101', '', 'orgchart: Ada Byron(Grace Hopper)'],
  ['levels of a plan', 'Outline Level,Task Name\n1,Plan\n2,Ask\n2,Draw\n1,Build\n2,Saw', '', 'wbs: Project(Plan(Ask, Draw), Build(Saw))'],
  ['dates are no outline codes', 'Name,Since\nAda,12.03.2020\nGrace,01.04.2021', 'a.csv', 'orgchart: a(Ada, Grace)'],
  ['indented lines', 'Home\n  About\n    Team\n  Contact', '', 'any: Home(About(Team), Contact)'],
  ['markdown', '# Home\n\nText\n\n## About\n- Team\n  - Ada\n## Contact', 'a.md', 'any: Home(About(Team(Ada)), Contact)'],
  [
    'addresses',
    'https://www.a.org/\nhttps://www.a.org/about-us/team.html\nhttps://www.a.org/shop',
    '',
    'sitemap: a.org(About us(Team), Shop)',
  ],
  ['a site map', '<urlset xmlns="x"><url><loc>https://a.org/x?a=1&amp;b=2</loc></url></urlset>', '', 'sitemap: a.org(X(?a=1&b=2))'],
])('reads %s', (_, text, file, tree) => {
  expect(read(text, file)).toBe(tree);
});

test.each([
  ['Name,Role', 'This table needs at least two rows to build a hierarchy.'],
  ['<html></html>', 'This is no site map that can be read.'],
])('says why it cannot read %s', (text, message) => {
  // A text that starts with an angle bracket is read as an XML file, the other one as a table.
  // toThrow accepts a message that contains the expected words.
  expect(() => readTreeSource(text, text.startsWith('<') ? 'a.xml' : 'a.csv')).toThrow(message);
});

test('a site map that lists others offers them as links', () => {
  // The error is caught by hand because its addresses matter here, not its message. If nothing is
  // thrown, problem stays undefined and the expectation fails.
  const index = '<sitemapindex><sitemap><loc>https://a.org/1.xml</loc></sitemap></sitemapindex>';
  let problem: TreeImportProblem | undefined;
  try {
    readTreeSource(index);
  } catch (error) {
    problem = error as TreeImportProblem;
  }
  expect(problem?.addresses).toEqual(['https://a.org/1.xml']);
});

// Three codes among five cells are enough if one has a dot; two among five are not, and neither
// are whole numbers alone.
test.each([
  [['1', '2.1', '3', 'a', 'b'], 0],
  [['1', '2.1', 'c', 'a', 'b'], -1],
  [['1', '2', '3'], -1],
])('of the cells %j the outline codes are in column %i', (cells, column) => {
  // Each cell becomes a row of its own, so the column can only be 0, or -1 for none.
  expect(
    findWbsColumn(
      [],
      cells.map((cell) => [cell]),
    ),
  ).toBe(column);
});

test('cells of delimited text are what another reader finds in them', () => {
  // The alphabet is mostly made of what needs quoting: commas, quotes, tabs and line breaks.
  const cell = fastCheck.string({ unit: fastCheck.constantFrom('a', ' ', ',', '"', '\n', '\t', 'é'), minLength: 1 });
  const table = fastCheck.array(fastCheck.array(cell, { minLength: 2, maxLength: 3 }), { minLength: 1, maxLength: 4 });
  fastCheck.assert(fastCheck.property(table, (rows) => void expect(parseDelimited(Papa.unparse(rows), ',')).toEqual(rows)));
  // A quote within a bare cell is an ordinary character, text after a closing quote joins the
  // cell, and a line break at the end leaves a last row with one empty cell.
  expect(parseDelimited('a"b,"c"d\r\n', ',')).toEqual([['a"b', 'cd'], ['']]);
});

/**
 * Builds a table of 60,000 people, P0 to P59999; managerOf names the manager for each index.
 */
const peopleAnd = (managerOf: (index: number) => string) =>
  `Name,Manager\n${Array.from({ length: 60_000 }, (_, index) => `P${index},${managerOf(index)}\n`).join('')}`;
const timeToRead = (text: string) => timeWorked(() => readTreeSource(text));

// Each input is one on which repeated searching or deep recursion would show: the chain of
// command, for instance, is 60,000 levels deep. The limit is ten times what a flat table of the
// same number of people takes on the same machine, so it holds on slow and fast ones.
test.each([
  ['very many columns', 'a,b\n'.repeat(2) + '",'.repeat(25_000)],
  ['people of one name', `Name,Manager\n${'Ada,Ada\n'.repeat(60_000)}`],
  ['a long chain of command', peopleAnd((index) => `P${index + 1}`)],
  ['blanks between addresses', `https://a.example/${' '.repeat(100_000)}b`],
])('%s stop no window', async (_, text) => {
  // An ordinary table takes its time, too, on a slow machine.
  expect(await timeToRead(text)).toBeLessThan(10 * (await timeToRead(peopleAnd(() => 'P0'))));
});

test('pruning keeps what is nearest to the root', () => {
  const root = { name: 'r', children: [{ name: 'a', children: [{ name: 'x' }] }, { name: 'b' }, { name: 'c' }] };
  // The number includes the root, and nodes are kept level by level: with 4, x still goes although
  // its parent is the first child. A limit above the size of the tree changes nothing.
  expect([1, 3, 4, 9].map((max) => shape(pruneTree(root, max)))).toEqual(['r', 'r(a, b)', 'r(a, b, c)', 'r(a(x), b, c)']);
});

/**
 * These characters have a meaning in one format or another. Blanks are joined and trimmed as the
 * export does it, since otherwise the names would differ without any fault in reading.
 */
const name = fastCheck
  .string({ unit: fastCheck.constantFrom(...'aB3 -.*#[],"=_<&é'), minLength: 1, maxLength: 8 })
  .map((text) => text.replace(/\s+/g, ' ').trim() || 'x');
/**
 * Nodes and lists of children refer to each other. The empty list comes first because fast-check
 * leans towards the first choice as the depth grows, which keeps the trees finite.
 */
const trees = fastCheck.letrec<{ node: Seed; children: Seed[] }>((tie) => ({
  node: fastCheck.record({ name, children: tie('children') }),
  children: fastCheck.oneof({ depthSize: 'small' }, fastCheck.constant<Seed[]>([]), fastCheck.array(tie('node'), { maxLength: 3 })),
})).node;

// Site maps are not among these formats, as a name doesn't survive being turned into an address.
// Two flavours run because a table places its nodes either by codes or by the numbers of their
// parents.
test.each(['table', 'markdown', 'text'] as const)('random trees come back from an export as %s', (format) => {
  for (const flavour of [flavours.orgchart, flavours.wbs])
    fastCheck.assert(
      fastCheck.property(trees, (seed) => {
        // The added child makes sure that there is a hierarchy to read back, even when the random
        // tree is a single node.
        const root = normalizeNode({ ...seed, children: [...(seed.children ?? []), { name: 'last' }] }, flavour);
        const { content, filename } = buildExport(format, root, flavour);
        expect(shape(readTreeSource(content, filename).root)).toBe(shape(root));
      }),
    );
});

test('a site map that was exported has every page in its place', () => {
  fastCheck.assert(
    fastCheck.property(trees, (seed) => {
      const root = normalizeNode(seed, flavours.sitemap);
      const { content } = buildExport('sitemap', root, flavours.sitemap);
      // Keeps the nesting alone: a node with two leaves becomes a list of two empty lists. Names
      // can't be compared, since addresses hold them in lower case and with a number for doubles.
      const structure = ({ children = [] }: Seed): unknown[] => children.map(structure);
      expect(structure(readTreeSource(content).root)).toEqual(structure(root));
    }),
  );
});

test('a tree is stored without what says nothing', () => {
  const stored = (node: object) => serializeNode(normalizeNode(node, flavours.wbs));
  expect(Object.keys(stored({ id: 'a', name: 'A', status: 'none', note: '', blockVisibility: true, imageType: 'icon' }))).toEqual([
    'id',
    'name',
    'children',
    'root',
  ]);
  // None of these values is a default, so all must stay. An empty name is kept as well, whereas a
  // missing one becomes "New task", and missing ids are counted from the root down.
  const full = { id: 'a', name: '', children: [], root: true, image: 'x.png', imageType: 'image', blockVisibility: false };
  expect(stored(full)).toEqual(full);
  expect(stored({ children: [{}, {}] })).toMatchObject({ id: 'node-1', name: 'New task', children: [{ id: 'node-2' }, { id: 'node-3' }] });
});
