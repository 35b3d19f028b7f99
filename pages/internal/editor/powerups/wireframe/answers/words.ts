import type { WidgetWords } from '#contract/ai/wireframe.ts';
import { iconNamed } from '../drawing/icons.ts';
import { isWordsProp, propKind } from '../drawing/props.ts';
import { drawnProps, type StoredProps, textProp, WIDGETS } from '../drawing/registry.ts';
import { listOf, numsOf, rowsOf, storedPropText } from '../drawing/values.ts';
import { richPlain } from '../drawing/words/rich-text.ts';

/** The props of a widget that the AI writes. */
interface Slots {
  readonly main: string | undefined;
  /** The props of further words, if the widget has no list. */
  readonly more: readonly string[];
  readonly list: string | undefined;
  /** What goes with each item of the list: the numbers of a chart. */
  readonly values: string | undefined;
  /** The rows of a table. Where it has a list, that has the headings. */
  readonly rows: string | undefined;
  readonly icon: string | undefined;
}

function slotsOf(type: string): Slots {
  const told = Object.entries(WIDGETS.get(type)?.props ?? {}).filter(([, { auto, hidden, common }]) => !auto && !hidden && !common);
  const ofKind = (kind: string) => told.flatMap(([key, each]) => (propKind(each) === kind && key !== 'src' ? key : []));
  const main = textProp(type);
  const words = told.flatMap(([key, each]) => (propKind(each) === 'string' && isWordsProp(key, each) && key !== main ? key : []));
  const [[list], [values], [rows], [icon]] = [ofKind('string[]'), ofKind('number[]'), ofKind('string[][]'), ofKind('icon')];
  return { main, more: list || rows ? [] : words, list, values, rows, icon };
}

const entriesOf = ({ list, rows }: Slots) => list ?? rows;

/** Whether a widget says nothing without its list. */
export const isList = (type: string): boolean => slotsOf(type).main === undefined && entriesOf(slotsOf(type)) !== undefined;

/** Whether a widget has no words at all, such as a picture: the name of its layer then says what it is. */
export const isWordless = (type: string): boolean => slotsOf(type).main === undefined && entriesOf(slotsOf(type)) === undefined;

/** Whether a widget is a chart or a table, whose words alone don't say what it shows. */
export const isData = (type: string): boolean => (slotsOf(type).values ?? slotsOf(type).rows) !== undefined;

const cells = /\s*(?: \/ |\|)\s*/;
/** A value with its name, as in "Monday: 12 €". */
const value = /^(.*?)[:\s]+(-?\d[\d.,]*)\D*$/;

/** The props that say this. What is left out stays as it is, and of a new widget it is empty. */
export function propsFor({ widget: type, text, items: given, icon = '' }: WidgetWords, isNew = true): Record<string, unknown> {
  const { main, more, list, values, rows, icon: iconKey } = slotsOf(type);
  const props: Record<string, unknown> = {};
  // In a widget without main words all of them belong to the list.
  const items = main || !text ? given : [text, ...given];
  if (main) props[main] = type === 'avatar' ? initialsOf(text) : text;
  if (iconKey && (icon || isNew)) props[iconKey] = iconNamed(icon.trim());
  for (const [index, key] of more.entries()) if (isNew || index < items.length) props[key] = items[index] ?? '';
  if (items.length === 0) return props;
  const [head = '', ...others] = items;
  if (rows) props[rows] = (list ? others : items).map((row) => row.split(cells));
  if (!list) return props;
  const pairs = items.map((item) => value.exec(item) ?? [item, item, '0']);
  if (values) {
    props[list] = pairs.map(([, label]) => label);
    props[values] = pairs.map(([, , number = '']) => numberIn(number));
  } else props[list] = rows ? head.split(cells) : items;
  return props;
}

/** The words of a widget, read from its props. */
export function widgetWordsOf(type: string, props?: StoredProps): Omit<WidgetWords, 'widget'> {
  const { main, more, list, values, rows } = slotsOf(type);
  const all = drawnProps(type, props);
  const textIn = (key = '') => richPlain(storedPropText(all[key])).replaceAll(/\s+/g, ' ').trim();
  const entries = listOf(all[list ?? '']).map(richPlain);
  const numbers = values ? numsOf(all[values]) : [];
  const others = rows ? rowsOf(all[rows]).map((row) => row.map(richPlain).join(' / ')) : [];
  const items = rows
    ? [...(list ? [entries.join(' / ')] : []), ...others]
    : entries.map((entry, index) => (values ? `${entry}: ${numbers[index] ?? 0}` : entry));
  const words = more.map(textIn);
  return { text: textIn(main), items: list || rows ? items : words.slice(0, words.findLastIndex(Boolean) + 1) };
}

const initialsOf = (name: string) =>
  name.length <= 3
    ? name
    : Array.from(name.matchAll(/\b\p{L}/gu), ([letter]) => letter)
        .slice(0, 2)
        .join('')
        .toUpperCase();

/** "1,900" and "1.900" are thousands, "3.5" and "3,5" are not. */
const numberIn = (text: string) =>
  Number(
    text
      .replaceAll(/[.,](?=\d{3}(?!\d))/g, '')
      .replace(',', '.')
      .replace(/[.,]$/, ''),
  ) || 0;
