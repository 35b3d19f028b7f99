import { type Drawable, drawWidget, nodeTheme, wordNotes } from '../drawn.ts';
import { parts } from '../parts.ts';
import { drawnProps, textProp, WIDGETS } from '../registry.ts';
import { COLOR_KEYS, type ColorKey, type NodeStyle, STYLE, type StyleField, type StyleKey, widgetStyleKeys } from './style.ts';
import { look, type WireframeLook } from './themes.ts';

/** What a number of the style is while nobody has set it. */
export function styleNatural(node: Drawable, theme: WireframeLook, key: string): number | undefined {
  if (!WIDGETS.has(node.type) || !Object.hasOwn(STYLE, key)) return undefined;
  const bare = { ...node, style: { ...node.style, [key]: undefined } };
  const value = key === 'size' ? mainSize(bare, theme) : nodeTheme(look(theme), bare, drawnProps(node.type, node.props))[key as 'radius'];
  return (STYLE[key as StyleKey] as StyleField).kind === 'number' && Number.isFinite(value) ? Math.round(value * 100) / 100 : undefined;
}

function mainSize(node: Drawable, theme: WireframeLook): number {
  const words = parts(node, theme);
  const main = textProp(node.type);
  return (words.find(({ path }) => path.k === main) ?? words[0])?.size ?? Number.NaN;
}

/** The fields of the style that change how a node is drawn. Those that shape words are used by all words. */
export function styleUses(node: Drawable, theme: WireframeLook): Set<StyleKey> {
  const picture = (style?: NodeStyle) => {
    const styledNode = { ...node, style, props: { ...node.props, ...followed(node.type, style) } };
    return JSON.stringify(drawWidget(styledNode, look(theme)).notes);
  };
  const plain = picture();
  return new Set(
    widgetStyleKeys.filter((key) => {
      const { kind, type, probe }: StyleField = STYLE[key];
      return !type && key !== 'text' && picture({ [key]: kind === 'color' ? '#7a1fd3' : probe }) !== plain;
    }),
  );
}

/** Whether a widget draws words, which can have a face and a size of their own. */
export function hasTypography(type: string): boolean {
  const widget = WIDGETS.get(type);
  return widget !== undefined && wordNotes(drawWidget({ type, w: widget.w, h: widget.h }, look()).notes).length > 0;
}

const uses = new Map<string, ReadonlySet<StyleKey>>();

/** The fields that a kind of widget uses as it comes. */
export function usualUses(type: string): ReadonlySet<StyleKey> {
  const widget = WIDGETS.get(type);
  const known = uses.get(type) ?? (widget ? styleUses({ type, w: widget.w, h: widget.h }, 'hifi') : new Set());
  uses.set(type, known);
  return known;
}

/** The colours that a widget paints with. */
export const colorUses = (type: string): ReadonlySet<ColorKey> => new Set(COLOR_KEYS.filter((key) => usualUses(type).has(key)));

/** Moves each colour that a widget does not paint with to one that it does, as far as one is free. */
export function fitStyle<Style extends Readonly<Record<string, unknown>> | undefined>(type: string, style: Style): Style {
  if (!style || !WIDGETS.has(type)) return style;
  const used = colorUses(type);
  const fitted: Record<string, unknown> = { ...style };
  for (const key of COLOR_KEYS) {
    if (fitted[key] === undefined || used.has(key)) continue;
    const free = COLOR_KEYS.find((other) => used.has(other) && fitted[other] === undefined);
    if (free) fitted[free] = fitted[key];
    delete fitted[key];
  }
  return fitted as Style;
}

/** The props that take another value so that a style shows, such as a background where a fill was chosen. */
export function followed(type: string, style: Readonly<Record<string, unknown>> | undefined): Record<string, string> {
  const props = Object.entries(WIDGETS.get(type)?.props ?? {});
  return Object.fromEntries(
    props.flatMap(([key, { follows = {} }]) =>
      Object.entries(follows).flatMap(([field, value]) => (style?.[field] === undefined ? [] : [[key, value]])),
    ),
  );
}
