/*
 * Turns the widget registry into two listings: a palette of items grouped by category, and plain
 * text that describes the widgets to AI agents. Both walk the categories in their declared order
 * and, inside each, the widgets in the order of the registry. The choice of usual widgets for a
 * screen size starts from the palette's keys, then checks sizes in the registry. Everything is
 * computed anew on each call and nothing is stored here.
 */
import { CATEGORIES } from './categories.ts';
import { iconNames } from './icons.ts';
import { COLOR_KEYS, STYLE, type StyleField, widgetStyleKeys } from './looks/style.ts';
import { colorUses } from './looks/style-uses.ts';
import { styleable, THEMES } from './looks/themes.ts';
import { type Prop, propKind } from './props.ts';
import { type Registered, WIDGETS } from './registry.ts';
import { shadowLevels, type Twin, textSizes } from './widget.ts';

export interface CatalogueItem {
  readonly key: string;
  readonly label: string;
  readonly w: number;
  readonly h: number;
  readonly preset?: string;
  readonly props?: Readonly<Record<string, unknown>>;
}

export interface CatalogueCategory {
  readonly id: string;
  readonly label: string;
  readonly icon: string;
  readonly items: readonly CatalogueItem[];
}

/** What a palette offers. A widget's presets follow it in its own category. */
export function catalog(): CatalogueCategory[] {
  return CATEGORIES.map((category) => {
    // A widget can be listed in several categories through `also`, so a key may occur more than
    // once in the whole catalogue.
    const listed = [...WIDGETS].filter(([, { cat, also = [] }]) => cat === category.id || also.includes(category.id));
    return { ...category, items: listed.flatMap(([key, widget]) => itemsOf(key, widget, widget.cat === category.id)) };
  });
}

function itemsOf(key: string, { label, w, h, presets = [] }: Registered, isOwn: boolean): CatalogueItem[] {
  // Presets are left out where the widget is only a guest. The preset's fields are spread last, so
  // its own label or size wins, and its `id` becomes `preset`.
  const own = isOwn ? presets.map(({ id, ...preset }) => ({ key, preset: id, ...preset })) : [];
  return [{ key, label, w, h }, ...own];
}

/** The widgets that a screen of this size usually needs. Where one does not fit, its narrower twin stands in. */
export function commonWidgets({ w, h }: { w?: number; h?: number } = {}): string[] {
  // A missing or zero side sets no limit. Width is judged by `minW` where there is one: a widget
  // 600 wide with a `minW` of 300 fits a screen of 390. Height has no such leeway.
  const fits = (widget: Registered) => (!w || (widget.minW ?? widget.w) <= w) && (!h || widget.h <= h);
  // A twin that is not registered counts as none, which the lookup of the twin's size below relies
  // on.
  const twinOf = ({ compact }: { compact?: Twin }) => (compact && WIDGETS.has(compact.type) ? compact.type : undefined);
  const keys = new Set(catalog().flatMap(({ items }) => items.map(({ key }) => key)));
  const all = Array.from(keys, (key) => ({ key, widget: WIDGETS.get(key) as Registered }));
  // One usual widget that has to give way to its twin makes the whole screen compact, and only
  // then are those marked 'compact' considered.
  const isCompact = all.some(({ widget }) => widget.common === true && twinOf(widget) && !fits(widget));
  const chosen = all.flatMap(({ key, widget }) => {
    if (!widget.common || (widget.common === 'compact' && !isCompact)) return [];
    if (widget.common === 'always' || fits(widget)) return key;
    const twin = twinOf(widget);
    return twin && fits(WIDGETS.get(twin) as Registered) ? twin : [];
  });
  // A twin can be chosen for itself and also stand in for others, so repeats are dropped; the
  // first place counts.
  return [...new Set(chosen)];
}

/** What AI agents are told about a widget's own look. */
export function styleLine(): string {
  const structure = widgetStyleKeys.filter((key) => (STYLE[key] as StyleField).structure);
  const themes = Object.keys(THEMES).filter(styleable);
  const fields = widgetStyleKeys.map((key) => `${key} (${STYLE[key].ai})`);
  const colors = COLOR_KEYS.map((key) => {
    const users = [...WIDGETS.keys()].filter((type) => colorUses(type).has(key));
    return `${key} paints ${users.join(', ') || 'nothing'}`;
  });
  return [
    `any widget may take "style", its own look over the theme (${structure.join(', ')} apply in every theme, `,
    `the rest on the ${themes.join(', ')} themes only): { ${fields.join(', ')} }. `,
    "Leave it out by default: the theme with the screen's accent and font already styles everything. ",
    'Use it where the design gives an element a look of its own, and give elements of the same kind the same style so the screen stays consistent. ',
    'Each widget takes only some colours; the others do nothing on it. ',
    `${colors.join('. ')}.`,
  ].join('');
}

/** All that AI agents need to know to write a screen. */
export function catalogText(): string {
  const widgets = CATEGORIES.map(({ id, label }) => {
    // Goes by `cat` alone, unlike the palette, so a widget is described once even if `also` lists
    // it elsewhere.
    const own = [...WIDGETS].filter(([, { cat }]) => cat === id).map(([key, widget]) => lineOf(key, widget));
    return `${label.toUpperCase()}\n${own.join('\n')}`;
  });
  const lifted = [...WIDGETS].filter(([, { lift }]) => lift).map(([key]) => key);
  return [
    ...widgets,
    `TEXT SIZE: a widget with words and no size prop of its own also takes textSize:${Object.keys(textSizes).join('|')} (default regular; the text grows, the box does not)`,
    `SHADOW: ${lifted.join(', ')} also take shadow:${shadowLevels.join('|')} (default none; lifts a card, dialog or floating button off the page)`,
    `STYLE: ${styleLine()}`,
    `ICON NAMES (icon and icon[] props take only these)\n  ${iconNames.join(', ')}`,
  ].join('\n');
}

function lineOf(key: string, { w, h, fit, hint, props }: Registered): string {
  const told = Object.entries(props).filter(([, { auto, hidden, common }]) => !auto && !hidden && !common);
  // A widget that fits its height to its content is told without one, so that no fixed height is
  // taken from the line.
  const size = fit ? `${w} wide, auto height` : `${w}x${h}`;
  return `  ${key} (${size})${hint ? ` [${hint}]` : ''}${told.length ? `: ${told.map(propText).join(', ')}` : ''}`;
}

const longest = 90;

function propText([key, each]: [key: string, each: Prop]): string {
  const { d, icon, hint } = each;
  // Only a filled list gives an example, cut to its first two entries; lists of icons give none.
  const json = Array.isArray(d) && d.length && !icon ? JSON.stringify(d.slice(0, 2)) : '';
  // The three dots count towards the limit: 87 letters and the dots make 90. A cut example is no
  // longer valid JSON.
  const example = json.length > longest ? `${json.slice(0, longest - 3)}...` : json;
  return `${key}:${propKind(each)}${example && ` e.g. ${example}`}${hint ? ` (${hint})` : ''}`;
}
