import type { WidgetWords, WireframeAnswer } from '#contract/ai/wireframe.ts';
import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import { commonWidgets } from '../drawing/catalogue.ts';
import { iconNamed } from '../drawing/icons.ts';
import { pictureKey } from '../drawing/props.ts';
import { WIDGETS } from '../drawing/registry.ts';
import type { DescribedItem, DescribedScreen, DescribedSection } from '../layout/described.ts';
import { isList, isWordless, propsFor } from './words.ts';

/** The width of a screen from which on a field is narrower than that. */
const wide = 600;
const widestField = 480;

/** A new screen, some of whose pictures are drawn already. */
export type DescribedPictures = Pick<WireframeAnswer, 'title' | 'menu'> & {
  readonly sections: readonly { readonly rows: readonly (readonly WidgetWords[])[] }[];
};

/** What a model has written, as widgets that fit into a room: with the bars that the room usually has, and a heading for each list that has a name. */
export function describedScreen({ title, menu, sections }: DescribedPictures, room: WireframeSize): DescribedScreen {
  const usual = new Set(commonWidgets(room));
  const labels = menu.map(({ text }) => text);
  const icons = menu.map(({ icon }) => iconNamed(icon.trim()) || 'circle');
  const hasTitle = usual.has('appbar') || usual.has('navbar');
  const top: DescribedItem | undefined = usual.has('appbar')
    ? { type: 'appbar', props: { title, left: menu.length > 1 ? '' : 'chevron-left', right: '' } }
    : usual.has('navbar')
      ? { type: 'navbar', props: { brand: title, items: labels, cta: '' } }
      : undefined;
  const active = Math.max(0, labels.indexOf(title));
  const bottom: DescribedItem | undefined =
    usual.has('tabbar') && menu.length > 1 ? { type: 'tabbar', props: { items: labels, icons, active } } : undefined;
  // The bar says it already.
  const isTitle = ({ widget, text }: WidgetWords) =>
    hasTitle && widget === 'heading' && text.trim().toLowerCase() === title.trim().toLowerCase();
  const written = sections.map(({ rows }): DescribedSection => {
    const items = rows.map((row) => row.filter((words) => !isTitle(words))).map((row) => rowOf(row, room));
    return { rows: items.filter((item) => item !== undefined) };
  });
  return { title, sections: [...(top ? [{ rows: [top] }] : []), ...written, ...(bottom ? [{ rows: [bottom] }] : [])] };
}

function rowOf(row: readonly WidgetWords[], room: WireframeSize): DescribedItem | undefined {
  const last = row.findLastIndex(({ widget }) => widget === 'button');
  const items: DescribedItem[] = [];
  for (const [index, words] of row.entries()) {
    const item = itemFor(words);
    // The last of several buttons is the main one.
    const isSecond = words.widget === 'button' && index !== last;
    if (item) items.push(isSecond ? { ...item, props: { ...Object(item.props), variant: 'secondary' } } : item);
  }
  const [only, other] = items;
  if (!only || other) return only && { type: 'row', items };
  if (room.w < wide) return only;
  return only.type === 'button' ? { type: 'row', items } : WIDGETS.get(only.type ?? '')?.control ? { ...only, w: widestField } : only;
}

/** One widget, or several that belong together. Nothing for a list without items. */
export function itemFor(words: WidgetWords): DescribedItem | undefined {
  const { widget: type, text, items } = words;
  if (!WIDGETS.has(type)) return undefined;
  const heading: DescribedItem = { type: 'heading', props: { text, level: 'h4' } };
  if (type === 'checkbox' || type === 'radio') {
    const choice = (label: string, index: number): DescribedItem => ({
      type,
      props: { text: label, checked: type === 'radio' && index === 0 },
    });
    if (items.length < 2) return choice(text || (items[0] ?? ''), 0);
    return { gap: 8, items: [...(text ? [{ type: 'text', props: { text } }] : []), ...items.map(choice)] };
  }
  const shown = words.picture && { [pictureKey]: words.picture };
  if (!isList(type)) return { type, props: { ...propsFor(words), ...shown }, ...(isWordless(type) && text && { layer: text }) };
  const list: DescribedItem = { type, props: { ...propsFor({ ...words, text: '' }), ...plain[type] } };
  if (items.length === 0) return text ? heading : undefined;
  return text ? { gap: 8, items: [heading, list] } : list;
}

/** Samples that nobody has asked for. */
const plain: Readonly<Record<string, object>> = { list: { avatars: false, chevrons: false } };
