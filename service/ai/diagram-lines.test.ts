/*
 * Takes small diagrams through their lines and back, first unchanged and then with the changes of
 * a model. `read` builds them from short notes, and `told` puts a result into one string that
 * shows names, nesting, columns and links in order, so a case can be compared at a glance. Clouds
 * and sequences go through the functions for diagram lines, databases through those for table
 * lines. The diagrams are shared by all cases, so the conversions must not change them.
 */
import { expect, test } from 'vitest';
import type { LineChange } from '#contract/ai/changes.ts';
import { type Diagram, readDiagram } from '#contract/diagram.ts';
import { diagramOfLines, linesOfDiagram } from './diagram-lines.ts';
import { changeLines } from './lines.ts';
import { linesOfTables, tablesOfLines } from './table-lines.ts';

const read = (diagramType: string, nodes: object[], links: string) =>
  readDiagram({
    title: 'Shop',
    diagramType,
    nodeDataArray: nodes,
    linkDataArray: links.split(', ').map((way) => {
      // "u>w:HTTPS" gives from `u`, to `w` and the text HTTPS. Without a colon the text is
      // undefined when it reaches `readDiagram`.
      const [from, to, text] = way.split(/[>:]/);
      return { from, to, text };
    }),
  });

const cloud = read(
  'aws',
  [
    { key: 'u', text: 'Users' },
    { key: 'r', text: 'Region', isGroup: true },
    { key: 'n', text: 'Network', isGroup: true, group: 'r' },
    { key: 'd', text: 'RDS', group: 'n' },
    { key: 'w', text: 'EC2', group: 'r' },
  ],
  'u>w:HTTPS, w>d',
);
const talk = read(
  'sequence',
  ['Guest', 'Host'].map((text) => ({ key: text[0], text })),
  'G>H:Rings, H>G:Opens',
);
const tables = read(
  'database',
  [
    {
      key: 'b',
      text: 'bikes',
      columns: [
        { name: 'id', type: 'integer' },
        { name: 'shop', type: 'integer' },
      ],
    },
    { key: 's', text: 'shops', columns: [{ name: 'id', type: 'integer' }] },
  ],
  'b>s:shop',
);

/** Each with the names around it, then what leads where. */
function told({ nodeDataArray: nodes, linkDataArray: links }: Diagram): string {
  // Goes up through the groups, so RDS is told as "Region/Network/RDS". A key that no node has
  // becomes "?", which makes a link or group that leads nowhere visible in the comparison.
  const nameOf = (key: string | undefined): string => {
    const node = nodes.find((each) => each.key === key);
    return node ? `${node.group ? `${nameOf(node.group)}/` : ''}${node.text}` : '?';
  };
  const columns = (node: Diagram['nodeDataArray'][number]) => node.columns?.map(({ name, type }) => ` ${name}:${type}`).join('') ?? '';
  // Links show the last name of each end, without its groups, and an empty text adds no colon.
  const ways = links.map(({ from, to, text }) => `${nameOf(from).split('/').at(-1)}>${nameOf(to).split('/').at(-1)}${text && `:${text}`}`);
  return [...nodes.map((node) => nameOf(node.key) + columns(node)), ...ways].join(', ');
}

test('a diagram reads as lines and comes back the same', () => {
  expect(linesOfDiagram(cloud).lines.map(({ text }) => text)).toEqual([
    'Users',
    'Region',
    '> Network',
    '> > RDS',
    '> EC2',
    'Users -> EC2: HTTPS',
    'EC2 -> RDS',
  ]);
  expect(linesOfTables(tables).lines.map(({ text }) => text)).toEqual([
    '# bikes',
    'id: integer',
    'shop: integer -> shops',
    '# shops',
    'id: integer',
  ]);
  // Compared with the whole diagram, not its told form, so keys and groups have to come back too.
  for (const diagram of [cloud, talk]) expect(diagramOfLines(linesOfDiagram(diagram), diagram)).toEqual(diagram);
  expect(tablesOfLines(linesOfTables(tables), tables)).toEqual(tables);
});

const cases: [what: string, before: Diagram, changes: readonly LineChange[], after: string][] = [
  [
    'a service between two others',
    cloud,
    [
      { do: 'add', after: 4, text: '> > SQS' },
      { do: 'write', line: 7, text: 'EC2 -> SQS' },
      { do: 'add', after: 7, text: 'sqs -> RDS: Orders' },
    ],
    'Users, Region, Region/Network, Region/Network/RDS, Region/Network/SQS, Region/EC2, Users>EC2:HTTPS, EC2>SQS, SQS>RDS:Orders',
  ],
  [
    'one that only a link names',
    cloud,
    [{ do: 'add', after: 7, text: 'EC2 -> S3' }],
    'Users, Region, Region/Network, Region/Network/RDS, Region/EC2, Region/S3, Users>EC2:HTTPS, EC2>RDS, EC2>S3',
  ],
  ['a service less', cloud, [{ do: 'remove', line: 5 }], 'Users, Region, Region/Network, Region/Network/RDS, Users>RDS:HTTPS'],
  ['an area less', cloud, [{ do: 'remove', line: 2 }], 'Users'],
  [
    'another name, which its links need not repeat',
    cloud,
    [{ do: 'write', line: 5, text: '> Fargate' }],
    'Users, Region, Region/Network, Region/Network/RDS, Region/Fargate, Users>Fargate:HTTPS, Fargate>RDS',
  ],
  [
    'a second region',
    cloud,
    [
      { do: 'add', after: 5, text: 'Backup' },
      { do: 'add', after: 5, text: '> S3' },
    ],
    'Users, Region, Region/Network, Region/Network/RDS, Region/EC2, Backup, Backup/S3, Users>EC2:HTTPS, EC2>RDS',
  ],
  [
    'who comes with a message',
    talk,
    [{ do: 'add', after: 3, text: 'Dog --> Guest: Barks' }],
    'Guest, Host, Dog, Guest>Host:Rings, Dog>Guest:Barks, Host>Guest:Opens',
  ],
  ['who goes with all messages', talk, [{ do: 'remove', line: 1 }], 'Host'],
  ['other words', talk, [{ do: 'write', line: 3, text: 'Knocks' }], 'Guest, Host, Guest>Host:Knocks, Host>Guest:Opens'],
  [
    'a table that comes in the middle of another',
    tables,
    [
      { do: 'add', after: 2, text: 'maker: integer -> makers' },
      { do: 'add', after: 3, text: '# makers' },
      { do: 'add', after: 3, text: 'id: integer' },
    ],
    'bikes id:integer maker:integer shop:integer, makers id:integer, shops id:integer, bikes>shops:shop, bikes>makers:maker',
  ],
  ['a table less', tables, [{ do: 'remove', line: 4 }], 'bikes id:integer shop:integer'],
  [
    'names of a table and a column',
    tables,
    [
      { do: 'write', line: 4, text: '# stores' },
      { do: 'add', after: 3, text: 'colour' },
    ],
    'bikes id:integer shop:integer colour:text, stores id:integer, bikes>stores:shop',
  ],
];

test.each(cases)('%s', (_what, before, changes, after) => {
  // Chosen by identity, so a case with tables has to pass the `tables` object itself and not a
  // copy.
  const [toLines, fromLines] = before === tables ? ([linesOfTables, tablesOfLines] as const) : ([linesOfDiagram, diagramOfLines] as const);
  // `before` goes in twice: as the source of the lines, and as the diagram that the changed lines
  // are written against.
  expect(told(fromLines(changeLines(toLines(before), changes), before))).toBe(after);
});
