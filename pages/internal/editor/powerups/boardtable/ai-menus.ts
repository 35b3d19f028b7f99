/*
 * Builds the menus through which a user asks the AI to fill a field, fill a row, create a field or
 * add rows. Each builder reads the table as it is when the menu is drawn, shows a field for the
 * user's own words, and hands what was typed to `table.asking.run` as an operation. The menu is
 * closed before the operation starts, and the promise is left to itself, since `run` tells the
 * user of failures. The two fill menus share one pair of entries and differ in what they count.
 */
import { html } from 'lit';
import { fieldValueIn, findRow } from '#contract/powerups/boardtable/document.ts';
import { emptyRows, isFillable, isOfPictures, mostTablePictures, rowsWithContent } from '#contract/powerups/boardtable/operations.ts';
import type { TableMenu, TableMenuBuilder } from './TableMenu.ts';

const aboutAI = 'Quazel AI reads the table, and what you write meanwhile stays.';

/**
 * Gives "1 row", but "0 rows" and "4 rows".
 */
const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`;

/** The hint, and the two entries that send it: for what is empty, and for all. Enter takes the first that is possible. */
function fillEntries(
  menu: TableMenu,
  {
    placeholder,
    empty,
    all,
    label,
  }: { placeholder: string; empty: [count: number, hint: string]; all: [count: number, hint: string]; label: string },
  send: (ask: string, replace: boolean) => void,
): unknown {
  // With 1 empty and 4 in all, Enter sends `replace` as false; with 0 empty and 4 in all it sends
  // true and so writes over what is there. Where both counts are 0 the menu stays open.
  const enter = (ask: string) => {
    if (empty[0] + all[0] === 0) return;
    menu.close();
    send(ask, empty[0] === 0);
  };
  const entry = (text: string, [count, hint]: [number, string], replace: boolean) =>
    menu.entry(text, {
      icon: replace ? 'refresh' : 'sparkles',
      hint,
      disabled: count === 0,
      keeps: true,
      run: () => {
        // Taken before the menu closes, so that the hint doesn't depend on what a closed menu
        // still holds.
        const { typed } = menu;
        menu.close();
        send(typed, replace);
      },
    });
  return html`${menu.field(placeholder, { enter })}${entry(label, empty, false)}${entry('Replace all', all, true)}`;
}

export const aiFillMenu: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const { table } = menu;
  const [field, read] = [table.fieldOf({ fieldId }), table.document];
  if (!field || !read) return undefined;
  const [empty, all] = [emptyRows(read, field).length, rowsWithContent(read).length];
  const drawsPictures = isOfPictures(field);
  // Pictures are limited per run, so a larger count is shown as the limit "of" the count;
  // otherwise the plain wording stands.
  const shown = (count: number, otherwise: string) =>
    drawsPictures && count > mostTablePictures ? `${mostTablePictures} of ${count}` : otherwise;
  const counts = {
    placeholder: drawsPictures ? 'What the pictures show (optional)' : 'What to write (optional)',
    empty: [empty, shown(empty, `${empty} empty`)] as [number, string],
    all: [all, shown(all, counted(all, 'row'))] as [number, string],
    label: 'Fill empty cells',
  };
  const send = (ask: string, replace: boolean) => void table.asking.run({ kind: 'fill', col: fieldId, ask, replace });
  return html`${menu.back()}${menu.head(`Fill ${field.name} with AI`)}${fillEntries(menu, counts, send)}
    ${menu.note(drawsPictures ? `Makes up to ${mostTablePictures} pictures per run, each uses AI credits.` : aboutAI)}`;
};

export const aiRowMenu: TableMenuBuilder = (menu, { rowId = '' }) => {
  const { table } = menu;
  const row = table.document && findRow(table.document, rowId);
  if (!row) return undefined;
  // Fields of pictures are left out of both counts, so a row whose only empty cell is one for
  // pictures offers "0 empty", and that entry is disabled.
  const fields = table.document?.cols.filter((field) => isFillable(field) && !isOfPictures(field)) ?? [];
  const empty = fields.filter((field) => fieldValueIn(row, field) === undefined).length;
  const counts = {
    placeholder: 'What to write (optional)',
    label: 'Fill empty fields',
    empty: [empty, `${empty} empty`] as [number, string],
    all: [fields.length, counted(fields.length, 'field')] as [number, string],
  };
  const send = (ask: string, replace: boolean) => void table.asking.run({ kind: 'record', row: rowId, ask, replace });
  return html`${menu.back()}${menu.head('Fill row with AI')}${fillEntries(menu, counts, send)}${menu.note(aboutAI)}`;
};

export const aiFieldMenu: TableMenuBuilder = (menu, { at, ask = '' }) => {
  // Unlike the other menus, this one can't do without words: with none it stays open, says so in
  // the placeholder and puts the cursor back.
  const send = (typed: string, field: HTMLInputElement | null) => {
    if (typed) {
      menu.close();
      void menu.table.asking.run({ kind: 'field', ask: typed, at });
      return;
    }
    if (field) field.placeholder = 'Describe the field first, e.g. Price in USD';
    field?.focus();
  };
  const create = { icon: 'sparkles', hint: 'names it, picks the type, fills every row', keeps: true } as const;
  // Going back hands over the typed words as `ask`, from which the field gets its value when this
  // menu is built with them again.
  return html`${menu.back(() => ({ ask: menu.typed }))}${menu.head('Create field with AI')}
    ${menu.field('Describe the field, e.g. Price in USD', { value: ask, enter: send })}
    ${menu.entry('Create field', { ...create, run: () => send(menu.typed, menu.firstField) })}${menu.note(aboutAI)}`;
};

export const aiRowsMenu: TableMenuBuilder = (menu) => {
  const send = (count: number, ask: string) => {
    menu.close();
    void menu.table.asking.run({ kind: 'rows', count, ask });
  };
  const entry = (count: number) => menu.entry(`Add ${count} rows`, { icon: 'plus', keeps: true, run: () => send(count, menu.typed) });
  // Enter adds 5 rows, the middle one of the three amounts offered.
  return html`${menu.head('Add rows with AI')}${menu.field('What to add (optional)', { enter: (ask) => send(5, ask) })}
    ${[3, 5, 10].map(entry)}${menu.note(aboutAI)}`;
};
