/*
 * Writes one small board in the CSV and Trello formats and compares the results with fixed text,
 * then checks which cover files a board reports as its own and how they are renamed for a store
 * template. One card has nearly every field filled with awkward values and the other has almost
 * none, so escaping and defaults are both covered.
 */
import { expect, test } from 'vitest';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { KanbanBoard } from '#contract/powerups/kanban.ts';
import { kanbanExportFormats } from './exports.ts';
import { QZ_Kanban_ID } from './QZ_Kanban_ID.ts';

/**
 * The title begins like a formula, the description needs quoting, one label colour is in capitals
 * and the other is one digit off a known colour, and the second assignee has no name.
 */
const full = {
  id: 'a',
  title: '=SUM(A1)',
  description: 'One, "two"\nthree',
  dueDate: '2026-03-05',
  priority: 'urgent',
  createdAt: '2026-01-02T12:00:00',
  coverType: 'image' as const,
  coverFileID: 'a.png',
  labels: [
    { color: '#61BD4F', text: 'x' },
    { color: '#61bd4e', text: 'y' },
  ],
  assignees: [{ name: 'Ada', email: 'ada@example.com' }, { email: 'bo@example.com' }],
};
const board: KanbanBoard = {
  columns: [
    { id: 'one', title: 'Doing', cards: [full] },
    { id: 'two', cards: [{ id: 'b', coverType: 'image', coverFileID: 'lattico/store/s/images/b.png' }] },
  ],
  settings: {},
};
/**
 * Shared by the three tables: the formula gets a leading apostrophe, and inner quotes are doubled.
 */
const start = `'=SUM(A1),"One, ""two""\nthree",Doing`;

// Each row holds the format, the header, the line of the full card and the line of the bare card.
test.each([
  ['jira', 'Summary,Description,Status,Priority,Assignee,Labels,Due Date', `${start},Highest,Ada,"x;y",05/Mar/26`, ',,To Do,Medium,,,'],
  [
    'asana',
    'Name,Description,Section/Column,Assignee,Due Date,Tags,Priority',
    `${start},ada@example.com,03/05/2026,"x,y",High`,
    ',,Untitled,,,,Medium',
  ],
  [
    'csv',
    'Card Title,Description,Column,Priority,Assignees,Labels,Due Date,Created At',
    `${start},urgent,"Ada; bo@example.com","x; y",2026-03-05,2026-01-02`,
    ',,Untitled,medium,,,,',
  ],
] as const)('the %s table', (format, ...lines) => {
  // Lines are joined by CRLF, and none follows the last one.
  expect(kanbanExportFormats[format].write(board)).toBe(lines.join('\r\n'));
});

test('the Trello file', () => {
  const labels = [
    { name: 'x', color: 'green' },
    { name: 'y', color: 'blue' },
  ];
  expect(JSON.parse(kanbanExportFormats.trello.write(board))).toMatchObject({
    lists: [
      { id: 'one', name: 'Doing', pos: 65536 },
      { id: 'two', name: 'Untitled List', pos: 131072 },
    ],
    cards: [
      { id: 'a', idList: 'one', name: '=SUM(A1)', pos: 65536, due: '2026-03-05', labels },
      { id: 'b', idList: 'two', name: 'Untitled Card', desc: '', pos: 65536, due: null, labels: [] },
    ],
  });
});

test('only the project’s own covers are its files, and move into a template of the store', () => {
  const kanban = Object.assign(new QZ_Kanban_ID(), { kanbanData: encodeDocument(board) });
  // The cover of card b already has a store path, so it is not listed.
  expect(kanban.getFileAssets()).toEqual(['a.png']);
  const moved = kanban.getStoreExportData(kanban.kanbanData, 't') ?? '';
  expect(moved).toBe(kanban.kanbanData.replace('a.png', encodeURIComponent('lattico/store/t/images/a.png')));
  // After the move no own file is left to rename, and '%7B' decodes to a lone brace that cannot be
  // parsed; both give null.
  expect([kanban.getStoreExportData(moved, 't'), kanban.getStoreExportData('%7B', 't')]).toEqual([null, null]);
});
