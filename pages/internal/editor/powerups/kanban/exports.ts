/*
 * Turns a board into the text of a file for other tools. The table of formats pairs each label and
 * file ending with a writer that takes the whole board. The three CSV writers walk the rows of
 * cardOrder, each a card with its column, and differ in their headings, fallbacks and separators;
 * the Trello writer builds separate lists and cards, and the JSON one writes the board as it is.
 */
import { writeCSV } from '#common/utils/csv.ts';
import { cardOrder, type KanbanBoard, type KanbanCard, type KanbanColumn } from '#contract/powerups/kanban.ts';
import { formatDay } from '../planning/days.ts';
import { labelColors, labelName } from '../planning/item-pickers.ts';

/** Each format with its label, the ending of its file's name, and its text. */
export const kanbanExportFormats = {
  trello: { label: 'Trello (JSON)', ending: '_trello.json', write: generateTrelloJSON },
  jira: { label: 'Jira (CSV)', ending: '_jira.csv', write: generateJiraCSV },
  asana: { label: 'Asana (CSV)', ending: '_asana.csv', write: generateAsanaCSV },
  csv: { label: 'CSV', ending: '.csv', write: generateCSV },
  json: { label: 'JSON', ending: '.json', write: (board: KanbanBoard) => JSON.stringify(board, null, 2) },
} as const;

/**
 * Taken from the table's keys, so a new entry there widens this type by itself.
 */
export type ExportFormat = keyof typeof kanbanExportFormats;

function generateTrelloJSON({ columns }: KanbanBoard): string {
  // Places are 65536 apart and start at one step: index 0 gives 65536, index 1 gives 131072. Cards
  // count anew in each list.
  const position = (index: number) => (index + 1) * 65536;
  const lists = columns.map(({ id, title }, index) => ({ id, name: title || 'Untitled List', pos: position(index) }));
  // Cards end up in one flat array, so idList is what ties each of them to its list.
  const cards = columns.flatMap((column) =>
    column.cards.map(({ id, title, description, dueDate, labels = [] }, index) => ({
      id,
      idList: column.id,
      name: title || 'Untitled Card',
      desc: description ?? '',
      pos: position(index),
      due: dueDate || null,
      labels: labels.map(({ text, color }) => ({ name: text ?? '', color: mapColorToTrello(color) })),
    })),
  );
  return JSON.stringify({ name: 'Kanban Board Export', desc: 'Exported from Quazel Lattico', lists, cards }, null, 2);
}

/**
 * The known colours are compared in lower case, so '#61BD4F' is found as green. A missing or
 * unknown colour becomes blue.
 */
const mapColorToTrello = (hexColor?: string) =>
  Object.keys(labelColors).find((name) => labelColors[name] === hexColor?.toLowerCase()) ?? 'blue';

type Row = { readonly card: KanbanCard; readonly column: KanbanColumn };

function generateJiraCSV(board: KanbanBoard): string {
  // The order of the keys is the order of the columns in the file.
  return writeCSV<Row>(
    {
      Summary: ({ card }) => card.title,
      Description: ({ card }) => card.description,
      Status: ({ column }) => column.title || 'To Do',
      Priority: ({ card }) => priorityOf(card, 'Highest'),
      // The first assignee alone is written, by name if there is one; || also passes over an empty
      // name. Asana's column prefers the email instead.
      Assignee: ({ card }) => card.assignees?.[0]?.name || card.assignees?.[0]?.email,
      Labels: ({ card }) => labelTexts(card).join(';'),
      'Due Date': ({ card }) => formatDay(card.dueDate, 'dd/MMM/yy'),
    },
    cardOrder(board),
  );
}

function generateAsanaCSV(board: KanbanBoard): string {
  return writeCSV<Row>(
    {
      Name: ({ card }) => card.title,
      Description: ({ card }) => card.description,
      'Section/Column': ({ column }) => column.title || 'Untitled',
      Assignee: ({ card }) => card.assignees?.[0]?.email || card.assignees?.[0]?.name,
      'Due Date': ({ card }) => formatDay(card.dueDate, 'MM/dd/yyyy'),
      // join() without an argument puts commas between the labels, so a cell with several of them
      // has to be quoted: "x,y".
      Tags: ({ card }) => labelTexts(card).join(),
      Priority: ({ card }) => priorityOf(card, 'High'),
    },
    cardOrder(board),
  );
}

function generateCSV(board: KanbanBoard): string {
  return writeCSV<Row>(
    {
      'Card Title': ({ card }) => card.title,
      Description: ({ card }) => card.description,
      Column: ({ column }) => column.title || 'Untitled',
      // The priority is written as stored here, not put into another tool's words.
      Priority: ({ card }) => card.priority || 'medium',
      Assignees: ({ card }) => card.assignees?.map(({ name, email }) => name || email || '').join('; '),
      Labels: ({ card }) => labelTexts(card).join('; '),
      'Due Date': ({ card }) => formatDay(card.dueDate, 'yyyy-MM-dd'),
      'Created At': ({ card }) => formatDay(card.createdAt, 'yyyy-MM-dd'),
    },
    cardOrder(board),
  );
}

const labelTexts = ({ labels = [] }: KanbanCard) => labels.map(labelName);

/** The tools differ only in what they have above "High". */
function priorityOf({ priority }: KanbanCard, highest: string): string {
  // Case does not matter: 'Urgent' gives 'Highest' for Jira and 'High' for Asana. A Map holds just
  // these four words, whereas a plain object would also answer to inherited names such as
  // 'constructor'. Anything else, including no priority, is 'Medium'.
  const words = new Map(Object.entries({ urgent: highest, critical: highest, high: 'High', low: 'Low' }));
  return words.get(priority?.toLowerCase() ?? '') ?? 'Medium';
}
