/*
 * Builds the menus that set up a field, and the one that picks the choices of a cell. fieldOptions
 * gives the entry that fits the type, and pressing it leads the open menu on to one of the
 * builders below. A builder looks its field up afresh and returns undefined if that is gone, so it
 * needs ids and not objects from an earlier drawing. Changes go out through menu.table, as
 * commands or through setCell. Both options and selectMenu lead on to option, where one choice is
 * renamed, coloured or deleted.
 */
import { html, nothing } from 'lit';
import { currencyOf } from '#contract/currencies.ts';
import {
  type DateFormat,
  type FieldOption,
  type FieldSummary,
  fieldValueIn,
  findOption,
  type NumberFormat,
  type PictureSize,
  type TableField,
  type TableValue,
} from '#contract/powerups/boardtable/document.ts';
import { formatDate, formatNumber } from '#contract/powerups/boardtable/values.ts';
import { matchesSearch } from '#contract/search.ts';
import type { TableMenu, TableMenuBuilder } from './TableMenu.ts';
import { choiceTones, toneOf } from './types.ts';

/** What only fields of this type have. */
export function fieldOptions(menu: TableMenu, field: TableField): unknown {
  const go = (label: string, hint: string, build: TableMenuBuilder) =>
    menu.entry(label, { icon: 'settings', hint, keeps: true, run: () => menu.go(build) });
  // The hint is a sample in the present format; 1234.5 has both a thousand and a decimal to show.
  if (field.type === 'number') return go('Number format', formatNumber(1234.5, field), numberFormat);
  if (field.type === 'date') return go('Date format', formatDate('2027-03-14', field.date), dateFormat);
  if (field.type === 'media' || field.type === 'icon') return go('Picture size', sizes[field.size ?? 'm'], pictureSize);
  if (field.type === 'select' || field.type === 'multi') return go('Options', `${field.options?.length ?? 0}`, options);
  // A limit of 0 and a missing one both read as any number.
  return field.type === 'votes' ? go('Votes for each person', field.limit ? String(field.limit) : 'Any number', limit) : nothing;
}

const sizes: Readonly<Record<PictureSize, string>> = { s: 'Small', m: 'Medium', l: 'Large' };
/**
 * The first four labels also stand in summaryNames of draw-board-table.ts, below the columns; a
 * change here needs the same one there.
 */
const summaries: Readonly<Record<FieldSummary, string>> = { sum: 'Sum', average: 'Average', min: 'Smallest', max: 'Largest', none: 'None' };

/**
 * Leaves out the options, which have commands of their own: addoption, updateoption and
 * deleteoption.
 */
type Fields = Partial<Omit<TableField, 'id' | 'type' | 'options'>>;

/** Entries of which one is chosen; each press writes to the field. */
function choices(
  menu: TableMenu,
  { id: fieldId }: TableField,
  present: string,
  all: Readonly<Record<string, string>>,
  fields: (value: string) => Fields,
): unknown {
  // Keys that look like whole numbers come first, in rising order, however the object is written:
  // among the decimals 0, 1 and 2 stand before Automatic. Keys are strings, so `present` has to be
  // one too, or nothing is checked.
  return Object.entries(all).map(([value, label]) =>
    menu.entry(label, {
      checked: value === present,
      keeps: true,
      run: () => menu.table.change('updatefield', { fieldId, field: fields(value) }),
    }),
  );
}

const numberFormat: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  if (!field) return undefined;
  const { format = {}, summary = 'none' } = field;
  // Lays the change over the format as it was when the menu was built and sends the whole, so the
  // other settings go along. An undefined in `more` takes a setting back.
  const write = (more: NumberFormat) => menu.table.change('updatefield', { fieldId, field: { format: { ...format, ...more } } });
  // Holds the present state: a missing sep counts as on, and only false turns it off. Switching on
  // again therefore writes undefined, not true.
  const toggle = format.sep !== false;
  // Plain and automatic are stored as undefined, the same as never having been set. Choosing
  // Currency keeps a currency picked earlier and asks currencyOf only when there is none; the
  // field to type another shows only in that style.
  return html`${menu.back()}${menu.head('Number format')}
    ${choices(menu, field, format.style ?? 'plain', { plain: 'Number', currency: 'Currency', percent: 'Percent' }, (style) => ({
      format: {
        ...format,
        style: style === 'plain' ? undefined : (style as 'currency'),
        ...(style === 'currency' && { currency: format.currency ?? currencyOf() }),
      },
    }))}
    ${format.style === 'currency' ? menu.field('Currency, like USD', { value: format.currency ?? 'USD', write: (currency) => write({ currency: currency.toUpperCase() }) }) : nothing}
    ${menu.field('Unit, like kg', { value: format.suffix ?? '', write: (suffix) => write({ suffix: suffix || undefined }) })}
    ${menu.entry('Thousands separator', { checked: toggle, keeps: true, run: () => write({ sep: toggle ? false : undefined }) })}
    ${menu.line}${menu.head('Decimals')}
    ${choices(
      menu,
      field,
      format.decimals === undefined ? 'auto' : String(format.decimals),
      { auto: 'Automatic', 0: '0', 1: '1', 2: '2' },
      (count) => ({
        format: { ...format, decimals: count === 'auto' ? undefined : Number(count) },
      }),
    )}
    ${menu.line}${menu.head('Below the column')}${choices(menu, field, summary, summaries, (each) => ({ summary: each as FieldSummary }))}`;
};

const dateFormat: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  const shown = (form: DateFormat) => formatDate('2027-03-14', form);
  // Each form is labelled with the same sample day that fieldOptions uses, so the hint there
  // equals the label checked here.
  const forms = { short: shown('short'), weekday: shown('weekday'), long: shown('long'), iso: shown('iso') };
  return (
    field &&
    html`${menu.back()}${menu.head('Date format')}${choices(menu, field, field.date ?? 'short', forms, (form) => ({ date: form as DateFormat }))}`
  );
};

const pictureSize: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  return (
    field &&
    html`${menu.back()}${menu.head('Picture size')}${choices(menu, field, field.size ?? 'm', sizes, (size) => ({ size: size as PictureSize }))}`
  );
};

const limit: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  // The keys become the stored limit through Number, so 0 is written for any number.
  const counts = { 0: 'Any number', 1: '1', 2: '2', 3: '3', 5: '5', 10: '10' };
  const chosen = (count: string): Fields => ({ limit: Number(count) });
  return (
    field && html`${menu.back()}${menu.head('Votes for each person')}${choices(menu, field, String(field.limit ?? 0), counts, chosen)}`
  );
};

/**
 * Draws an option in its tone, for the menus here and for the cells in draw-value.ts.
 */
export const chip = ({ l, t }: FieldOption): unknown => {
  const [ground, ink] = toneOf(t);
  return html`<span class="boardtable-chip" style="--ground: ${ground}; --ink: ${ink}">${l}</span>`;
};

/** The options of a field, each of which leads to its name and colour. */
const options: TableMenuBuilder = (menu, { fieldId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  if (!field) return undefined;
  // An empty label adds nothing. The input is emptied by hand, ready for the next option.
  const add = (label: string, input: HTMLInputElement) => {
    if (label) menu.table.change('addoption', { fieldId, label });
    input.value = '';
  };
  const edit = (each: FieldOption) => menu.entry(chip(each), { keeps: true, run: () => menu.go(option, { optionId: each.id }) });
  return html`${menu.back()}${menu.head('Options')}${menu.field('Add an option', { enter: add })}${field.options?.map(edit)}`;
};

const option: TableMenuBuilder = (menu, { fieldId = '', optionId = '' }) => {
  const field = menu.table.fieldOf({ fieldId });
  const found = field && findOption(field, optionId);
  if (!found) return undefined;
  const place = { fieldId, optionId };
  // Names the tones by place, counting from 1: the first is Colour 1.
  const names = Object.fromEntries(choiceTones.map(([ground], index) => [`Colour ${index + 1}`, ground]));
  // What is stored is the number of the tone, not its colour, and toneOf turns it back into a
  // ground and an ink.
  const paint = (_: string, t: number) => menu.table.change('updateoption', { ...place, option: { t } });
  // Goes back after deleting, since this menu would find no option to show any more.
  const remove = () => {
    menu.table.change('deleteoption', place);
    menu.goBack();
  };
  // An empty name is not written, so the option keeps the one it has.
  return html`${menu.back()}
    ${menu.field('Name', { value: found.l, write: (l) => l && menu.table.change('updateoption', { ...place, option: { l } }) })}
    ${menu.swatches(names, toneOf(found.t)[0], paint)}${menu.line}
    ${menu.entry('Delete option', { icon: 'trash', danger: true, keeps: true, run: remove })}`;
};

/** The choices of a cell. Several can be taken without closing it. */
export const selectMenu: TableMenuBuilder = (menu, { rowId = '', fieldId = '' }) => {
  const found = menu.subject({ rowId, fieldId });
  if (!found) return undefined;
  const { table } = menu;
  const isMulti = found.field.type === 'multi';
  const value = fieldValueIn(found.row, found.field);
  // Makes a list of a single id, of several or of an empty cell, so that the code below needs no
  // cases.
  const chosen = [value ?? []].flat() as string[];
  const write = (next: TableValue | undefined) => table.setCell({ rowId, fieldId }, next);
  // A shorter list without the id tells that it was chosen. With a and b chosen, pressing b leaves
  // one of two and writes a; pressing c leaves both, so c is added. In a single select, pressing
  // the chosen one writes it again; Clear is what empties the cell.
  const toggle = (id: string) => {
    const others = chosen.filter((each) => each !== id);
    if (isMulti) write(others.length < chosen.length ? others : [...chosen, id]);
    else write(id);
  };
  // Emptying the input alone would leave the list filtered, so the sought text goes too. With
  // several choices the menu is drawn again for the next one; with a single one it is done and
  // closes.
  const take = (text: string, input: HTMLInputElement) => {
    if (text) table.change('choose', { rowId, fieldId, label: text });
    Object.assign(input, { value: '' });
    menu.sought = '';
    if (isMulti) menu.renderNow();
    else menu.close();
  };
  const row = (each: FieldOption) => {
    const edit = () => menu.go(option, { optionId: each.id });
    return html`<div class="boardtable-choice">
      ${menu.entry(chip(each), { checked: chosen.includes(each.id), keeps: isMulti, run: () => toggle(each.id) })}
      ${menu.tool(`Edit ${each.l}`, 'dots', edit)}
    </div>`;
  };
  // The typed text both narrows the options and, on Enter, is handed to `choose` as a label. Clear
  // appears only when something is chosen.
  return html`${menu.head(found.field.name)}${menu.field('Find or add an option', { enter: take, finds: true })}
    ${found.field.options?.filter(({ l }) => matchesSearch(l, menu.sought)).map(row)}
    ${chosen.length > 0 ? menu.entry('Clear', { icon: 'x', run: () => write(undefined) }) : nothing}`;
};
