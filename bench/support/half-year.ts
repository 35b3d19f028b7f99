import { tableForm, tableFromGrid } from '#contract/powerups/boardtable.ts';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { KanbanCard } from '#contract/powerups/kanban.ts';
import { mindMapForm } from '#contract/powerups/mind-map.ts';
import { type Op, withOps } from '#contract/powerups/rich-text.ts';
import { getCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { readSheet, sheetForm } from '#contract/powerups/spreadsheet.ts';
import { pageXML } from '../../tests/harness/open-project.ts';

const thoughts = [
  'Ask the pilot team again',
  'Why do they leave at the second step?',
  'Price is fine, but nobody sees what is in it',
  'Ship it in May',
];

const others = [
  ['QZ_Rectangle2', 'Step', 160, 80],
  ['QZ_Text', 'What we heard in March', 240, 40],
  ['QZ_Button', 'Next', 120, 40],
  ['QZ_Ellipse', 'Start', 120, 80],
] as const;

/** What else lies on boards, as it is placed. */
const tools = [
  'Kanban_ID',
  'BoardTable_ID',
  'ImageComp',
  'Spreadsheet_ID',
  'MindMap_ID',
  'Section',
  'Document_ID',
  'AdvancedDataGrid',
  'Wireframe_ID',
  'Draw',
  'ConnectorPath',
  'GanttChart_ID',
  'CheckBox',
  'VerticalBarChart',
  'Poll_ID',
];

const people = ['Ada Byron', 'Grace Hopper', 'Joan Clarke'].map((name) => ({ name }));
const states = ['Open', 'Waiting', 'Done'];

/** The saved form of a board as a team has it after half a year: of so many things, a good half are notes, in rows of fifty. */
export function halfYearBoard(count: number): string {
  const things = Array.from({ length: count }, (_, index) => {
    const [x, y] = [(index % 50) * 260, Math.floor(index / 50) * 230];
    const isNote = index % 15 < 8;
    const [kind, words, w, h] = isNote ? (['QZ_Note2', thoughts[index % 4], 180, 180] as const) : (others[index % 4] ?? others[0]);
    return stored(kind, { text: `${words} ${index}` }, { id: `t${index}`, x, y, w, h });
  });
  return pageXML(things);
}

/** The same with comments: on every fifteenth thing, which is a note, lies one. */
export function discussedBoard(count: number): string {
  const comments = Array.from({ length: Math.ceil(count / 15) }, (_, index) => {
    const [x, y] = [((index * 15) % 50) * 260 + 120, Math.floor((index * 15) / 50) * 230 + 100];
    const thread = { comments: people.map(({ name }, at) => ({ id: `c${index}-${at}`, firstName: name, message: thoughts[at] })) };
    return stored('QZ_CommentComp', { commentJson: JSON.stringify(thread) }, { id: `c${index}`, x, y, w: 40, h: 40 });
  });
  return halfYearBoard(count).replace('</children>', () => `${comments.join('')}</children>`);
}

/** The same with so many large tables beside it, and a mind map of 730 topics. They have the sizes that an editor gives them. */
export function plannedBoard(count: number, tables: number): string {
  const lines = Array.from({ length: 300 }, (_, row) => [
    `No. ${row}`,
    states[row % 3] ?? '',
    (row * 3.5).toFixed(2),
    thoughts[row % 4] ?? '',
  ]);
  const tableData = tableForm.write(tableFromGrid([['Order', 'State', 'Amount', 'Remark'], ...lines]));
  const plans = Array.from({ length: tables }, (_, index) =>
    stored('QZ_BoardTable_ID', { tableData }, { id: `plan${index}`, x: -520 * (index + 1), w: 500, h: 13_900 }),
  );
  const topic = (id: string, [children = 0, ...further]: readonly number[]): object => ({
    id,
    topic: thoughts[id.length % 4],
    children: Array.from({ length: children }, (_, index) => topic(`${id}-${index}`, further)),
  });
  const mindmapData = mindMapForm.write({ nodeData: topic('map', [9, 8, 9]), arrows: [], summaries: [] });
  const map = stored('QZ_MindMap_ID', { mindmapData }, { id: 'map', x: -520 * tables - 2400, w: 2220, h: 14_800 });
  return halfYearBoard(count).replace('</children>', () => `${plans.join('')}${map}</children>`);
}

/** A board of so many things of all sorts, in rows of twenty. Every fifth is in a group with the next one. */
export function toolBoard(count: number): string {
  const things = Array.from({ length: count }, (_, index) => {
    const place = `x="${(index % 20) * 900}" y="${Math.floor(index / 20) * 600}"`;
    const group = index % 5 < 2 ? `group${Math.floor(index / 5)}` : '';
    return `<component type="QZ_${tools[index % tools.length]}" eid="t${index}" cid="t${index}" ${place} groupid="${group}"><settings></settings></component>`;
  });
  return pageXML(things);
}

/** A board of so many spreadsheets that are full of words, in rows of sixteen. */
export function sheetBoard(count: number): string {
  const sheets = Array.from({ length: count }, (_, index) => {
    const cells = Array.from({ length: 120 }, (_, cell) => [getCellId(Math.floor(cell / 6), cell % 6), `${thoughts[cell % 4]} ${index}`]);
    const spreadsheetData = sheetForm.write(readSheet({ data: Object.fromEntries(cells), rows: 20, cols: 6 }));
    const place = { x: (index % 16) * 720, y: Math.floor(index / 16) * 600, w: 686, h: 572 };
    return stored('QZ_Spreadsheet_ID', { spreadsheetData }, { id: `sheet${index}`, ...place });
  });
  return pageXML(sheets);
}

/** A board with one Kanban of so many cards, most of them in its last list. */
export function workBoard(cards: number): string {
  const columns = ['Ideas', 'Next', 'Doing', 'Review', 'Done'].map((title, list) => ({
    id: `list${list}`,
    title,
    cards: Array.from({ length: list === 4 ? cards / 2 : cards / 8 }, (_, index) => cardOf(`${list}-${index}`, index)),
  }));
  return pageXML([stored('QZ_Kanban_ID', { kanbanData: encodeDocument({ columns, settings: {} }) }, { id: 'work', w: 1500, h: 900 })]);
}

function cardOf(id: string, index: number): KanbanCard {
  return {
    id,
    title: `${thoughts[index % 4]} ${id}`,
    description: index % 3 ? 'What the pilot team said of it, and what follows.' : '',
    dueDate: index % 2 ? `2027-0${1 + (index % 6)}-12` : null,
    labels: index % 4 ? [] : [{ color: '#2196f3', text: 'Pilot' }],
    assignees: people.slice(index % 3, (index % 3) + 1),
  };
}

/** A board with one table of so many rows, as it came from a file. */
export function longTable(rows: number): string {
  const header = ['Order', 'Customer', 'State', 'Amount', 'Day', 'Remark'];
  const lines = Array.from({ length: rows }, (_, row) => [
    `No. ${row}`,
    `Customer ${row % 700}`,
    states[row % 3] ?? '',
    (row * 3.5).toFixed(2),
    `2027-03-${10 + (row % 20)}`,
    row % 5 ? '' : (thoughts[row % 4] ?? ''),
  ]);
  const tableData = tableForm.write(tableFromGrid([header, ...lines]));
  return pageXML([stored('QZ_BoardTable_ID', { tableData }, { id: 'orders', w: 1000, h: 2000 })]);
}

/** The same orders in a spreadsheet that scrolls, with the amount of each and of all. */
export function longSheet(rows: number): string {
  const cells = Array.from({ length: rows }, (_, row) => {
    const texts = [
      `No. ${row}`,
      `Customer ${row % 700}`,
      states[row % 3] ?? '',
      `${row % 900}.50`,
      String(row % 12),
      `=D${row + 1}*E${row + 1}`,
    ];
    return texts.map((text, col) => [getCellId(row, col), text]);
  });
  const data = { ...Object.fromEntries(cells.flat()), H1: `=SUM(F1:F${rows})` };
  const place = { id: 'orders', w: 1000, h: 600 };
  const spreadsheet = stored('QZ_Spreadsheet_ID', { spreadsheetData: sheetForm.write(readSheet({ data, rows, cols: 8 })) }, place);
  return pageXML([spreadsheet.replace('<settings>', '<settings><property name="autoSize" type="boolean">false</property>')]);
}

/** A board with one document of so many printed pages: each has a title, paragraphs and a list. */
export function longDocument(pages: number): string {
  const paragraph = `${thoughts.join('. ')}. `.repeat(5).trim();
  const ops: Op[] = Array.from({ length: pages }, (_, index) => [
    { insert: `Chapter ${index + 1}` },
    { insert: '\n', attributes: { header: 2 } },
    { insert: `${paragraph}\n${paragraph}\n${paragraph}\n` },
    ...thoughts.flatMap((thought) => [{ insert: thought }, { insert: '\n', attributes: { list: 'bullet' } }]),
  ]).flat();
  return pageXML([stored('QZ_Document_ID', { doctext: JSON.stringify(withOps({}, ops)) }, { id: 'report', w: 600, h: 800 })]);
}

interface Placed {
  readonly id: string;
  readonly x?: number;
  readonly y?: number;
  readonly w: number;
  readonly h: number;
}

function stored(kind: string, settings: Readonly<Record<string, string>>, { id, x = 0, y = 0, w, h }: Placed): string {
  const properties = Object.entries(settings).map(([name, value]) => `<property name="${name}" type="String">${escaped(value)}</property>`);
  const place = `x="${x}" y="${y}" w="${w}" h="${h}"`;
  return `<component type="${kind}" eid="${id}" cid="${id}" ${place}><settings>${properties.join('')}</settings></component>`;
}

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
