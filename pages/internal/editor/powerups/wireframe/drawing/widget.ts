import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import type { CategoryId } from './categories.ts';
import type { WireframeTheme } from './looks/themes.ts';
import type { WidgetPen } from './pen/pen.ts';
import { choiceProp, type DescribedProps, isWordsProp, type Plain, type Prop, prop, type Widened } from './props.ts';

/** How much larger or smaller a widget's words are than usual. */
export const textSizes = { small: 0.85, regular: 1, large: 1.25, larger: 1.5 } as const;

export const shadowLevels = ['none', 'soft', 'raised'] as const;

const added = {
  textSize: choiceProp(Object.keys(textSizes), {
    d: 'regular',
    label: 'Text size',
    labels: ['Small', 'Regular', 'Large', 'Larger'],
    common: true,
  }),
  shadow: choiceProp(shadowLevels, { labels: ['None', 'Soft', 'Raised'], common: true }),
  clip: prop(false, { label: 'Cut off what sticks out', hint: 'cuts what lies beyond the box' }),
};

export type Props = Readonly<Record<string, Plain | Prop>>;
/** What a widget draws: its props with their defaults, each of its own type. */
export type PropValues<P> = { readonly [Key in keyof P]: P[Key] extends Prop<infer Value> ? Value : Widened<P[Key]> };

/** A node as a widget measures it. */
export interface Sized<V> extends WireframeSize {
  readonly props: V;
}

/** Another widget that stands in when the room is too small or large enough. */
export interface Twin {
  readonly type: string;
  /** The names of this widget's props, each with that of the twin's. */
  readonly props?: Readonly<Record<string, string>>;
  readonly set?: Readonly<Record<string, unknown>>;
}

export interface Preset extends WireframeSize {
  readonly id: string;
  readonly label: string;
  readonly props: Readonly<Record<string, unknown>>;
}

/** The cells of a widget that holds a table, in its own pixels. */
export interface WidgetGrid {
  /** A row without an index holds the titles. */
  readonly rows: readonly { readonly y: number; readonly h: number; readonly k: string; readonly i?: number }[];
  /** The edges of the columns, one more than there are. */
  readonly cols: readonly number[];
  readonly body: string;
  readonly header?: string;
  readonly widths?: string;
  readonly fixedCols?: boolean;
}

/** A kind of widget: its props, its sizes and how it is drawn. V is what its props hold. */
export interface WidgetKind<V = Readonly<Record<string, unknown>>> extends WireframeSize {
  readonly label: string;
  readonly props: DescribedProps;
  draw(pen: WidgetPen, props: V, theme: WireframeTheme): void;
  /** Among the usual widgets of a screen: when it fits, on a small screen, or on any. */
  readonly common?: true | 'compact' | 'always';
  readonly compact?: Twin;
  readonly wide?: Twin;
  /** The least width at which it works. */
  readonly minW?: number;
  /** The width beyond which it gains nothing. */
  readonly maxW?: number;
  /** Keeps its size where others fill the room. */
  readonly fixed?: true;
  /** Widgets of this kind stand side by side in a grid. */
  readonly tile?: true;
  /** The words wrap: a narrower box is a higher one. */
  readonly wrap?: true;
  /** The height that its content needs at its width. */
  fit?(node: Sized<V>, theme: WireframeTheme): number;
  /** Holds other widgets. */
  readonly stack?: true;
  /** How high its head is, above what it holds. */
  header?(node: Sized<V>): number;
  /** May float off the page with a shadow. */
  readonly lift?: true;
  readonly textSize?: false;
  readonly presets?: readonly Preset[];
  /** How its tile shows it. */
  readonly thumb?: Partial<Omit<Preset, 'id' | 'label'>>;
  /** When to use it, for AI agents. */
  readonly hint?: string;
  /** The corners at which it cuts what it holds. */
  clipRadius?(node: Sized<V>, theme: WireframeTheme): number;
  /** Another size after a prop has changed. */
  reshape?(node: Sized<V>, theme: WireframeTheme, before: V): WireframeSize | undefined;
  readonly control?: 'text' | 'checkbox' | 'radio';
  grid?(node: Sized<V>): WidgetGrid;
  /** The edge of the screen where it belongs, as wide as that is. It stays there when the device changes. */
  readonly shell?: 'top' | 'bottom';
  /** What it draws below its box is cut off, such as the lower corners of a sheet. */
  readonly trim?: true;
  /** Further categories that list it. */
  readonly also?: readonly CategoryId[];
}

/** Describes a widget by its props; its `draw` gets each one by its type. */
export function widget<const P extends Props>({
  props: given,
  ...rest
}: Omit<WidgetKind<PropValues<P>>, 'props'> & { readonly props: P }): WidgetKind<PropValues<P>> {
  const props = Object.fromEntries(Object.entries<Plain | Prop>(given).map(([key, each]) => [key, isProp(each) ? each : prop(each)]));
  if (rest.textSize !== false && Object.entries(props).some(([key, each]) => isWordsProp(key, each))) props.textSize ??= added.textSize;
  if (rest.lift) props.shadow ??= added.shadow;
  if (rest.stack) props.clip ??= added.clip;
  if (rest.fit) for (const [key, each] of Object.entries(props)) if (each.para) props[key] = { ...each, refit: true };
  return { ...rest, props };
}

const isProp = (given: Plain | Prop): given is Prop => typeof given === 'object' && !Array.isArray(given);

/** How another theme draws a widget, from the same props. */
export const skin = <V>(_of: WidgetKind<V>, draw: WidgetKind<V>['draw']): WidgetKind<V>['draw'] => draw;
