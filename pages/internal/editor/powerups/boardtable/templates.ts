/*
 * Holds the ready-made tables as plain data and builds a new board table from one of them by name.
 * `template` adds the fields first and the rows after, through the same table changes, because the
 * rows name their cells by field.
 */
import type { TableFieldType } from '#contract/powerups/boardtable/document.ts';
import { type BoardTable, boardTableChanges, newTable } from '#contract/powerups/boardtable.ts';
import type { tableTemplateNames } from './data.ts';

/**
 * The cells of a row follow the order of the keys in `fields`, so moving a field means moving its
 * texts in each row. A row may end early.
 */
type Template = { readonly fields: Readonly<Record<string, TableFieldType>>; readonly rows: readonly (readonly string[])[] };

const templates: Readonly<Record<keyof typeof tableTemplateNames, Template>> = {
  tasks: {
    fields: { Task: 'text', Status: 'select', Owner: 'person', Due: 'date', Done: 'checkbox' },
    rows: [
      ['Write the brief', 'To do'],
      ['Collect references', 'In progress'],
      ['Book the kick-off', 'Done', '', '', 'yes'],
    ],
  },
  content: {
    fields: { Title: 'text', Channel: 'multi', Status: 'select', 'Goes out': 'date', Picture: 'media' },
    rows: [
      ['Launch post', 'Blog, Newsletter', 'Draft'],
      ['Behind the scenes', 'Social', 'Idea'],
    ],
  },
  decisions: {
    fields: { Question: 'text', Options: 'stickies', Votes: 'votes', Decision: 'text' },
    rows: [
      ['Where do we meet?', 'In the office; Online'],
      ['Which name?', 'First idea; Second idea'],
    ],
  },
  research: {
    fields: { Finding: 'text', Source: 'url', Theme: 'select', Mentions: 'number' },
    rows: [
      ['People look for the price first', '', 'Pricing', '4'],
      ['The export is hard to find', '', 'Navigation', '2'],
    ],
  },
};

/** The table of a template; nothing for an unknown name. */
export function template(name: string): BoardTable | undefined {
  // Asking for own keys alone keeps a name such as "toString" from finding something inherited.
  const found = Object.hasOwn(templates, name) ? templates[name as keyof typeof templates] : undefined;
  if (!found) return undefined;
  // Whatever columns and rows a new table begins with are replaced by empty lists.
  const table = { ...newTable(), cols: [], rows: [] } as BoardTable;
  const names = Object.keys(found.fields);
  for (const each of names) boardTableChanges.addfield(table, { type: found.fields[each] as TableFieldType, name: each });
  // Pairs each text with the field at its position: the third task becomes Task "Book the
  // kick-off", Status "Done", empty Owner and Due, and Done "yes".
  const texts = found.rows.map((row) => Object.fromEntries(row.map((text, index) => [names[index] ?? '', text])));
  boardTableChanges.addrows(table, { rows: texts });
  return table;
}
