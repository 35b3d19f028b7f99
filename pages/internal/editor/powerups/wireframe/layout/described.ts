import { isRecord } from '#contract/plain-data.ts';
import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import { storedValue } from '../drawing/props.ts';
import { drawnProps, type Registered, type StoredProps, textProp, WIDGETS } from '../drawing/registry.ts';

/**
 * A widget, or a group that only arranges what it holds: side by side with the type "row", else one under another. A widget has its
 * props beside its type, or in `props`. Models take liberties, so nothing here is relied on.
 */
export interface DescribedItem {
  readonly type?: string;
  readonly id?: unknown;
  readonly w?: unknown;
  readonly h?: unknown;
  readonly gap?: unknown;
  readonly align?: unknown;
  readonly items?: unknown;
  readonly style?: unknown;
  readonly props?: unknown;
  /** What its layer is called. */
  readonly layer?: unknown;
  readonly [prop: string]: unknown;
}

export interface DescribedSection {
  /** The rows from top to bottom. Several items in a list stand side by side. */
  readonly rows?: unknown;
  /** The section reaches from one side of the screen to the other. */
  readonly bleed?: unknown;
  readonly gap?: unknown;
  readonly align?: unknown;
}

/** A screen in words, as a model writes it. */
export interface DescribedScreen {
  readonly device?: unknown;
  /** The size of the whole frame, if the device does not say it. */
  readonly size?: WireframeSize;
  readonly title?: unknown;
  readonly sections?: unknown;
}

export type DescribedAlign = 'left' | 'center' | 'right';

/** The alignments by their names in texts. */
const textAligns = { left: undefined, center: 'middle', right: 'end' } as const;

export const asList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
export const positive = (value: unknown) => (typeof value === 'number' && value > 0 && Number.isFinite(value) ? value : undefined);
export const readAlign = (value: unknown, usual: DescribedAlign = 'left'): DescribedAlign =>
  value === 'left' || value === 'center' || value === 'right' ? value : usual;

export const widgetOf = (item: unknown): Registered | undefined => (isRecord(item) ? WIDGETS.get(item.type as string) : undefined);
/** The item is a bar of the screen, or gives way to one on a wide screen. */
export const isBar = (item: DescribedItem): boolean =>
  Boolean(widgetOf(item)?.shell || WIDGETS.get(widgetOf(item)?.wide?.type ?? '')?.shell);
/** A field has its label above it, so what stands beside it is in line with its foot. */
export const isForm = (items: readonly DescribedItem[]): boolean => items.some((item) => widgetOf(item)?.control === 'text');
export const isItem = (item: unknown): item is DescribedItem =>
  isRecord(item) && (widgetOf(item) !== undefined || Array.isArray(item.items));
export const rowsOfSection = ({ rows }: DescribedSection): DescribedItem[] =>
  asList(rows)
    .map((row) => (Array.isArray(row) ? { type: 'row', items: row } : row))
    .filter(isItem);

/** The items of a list are words, and no widgets. */
export const insideOf = (item: DescribedItem): DescribedItem[] => (widgetOf(item)?.props.items ? [] : asList(item.items).filter(isItem));

/** The props of a described widget, without what the widget does not know. A text follows the column's alignment. */
export function propsOf(item: DescribedItem, align: DescribedAlign): Record<string, unknown> {
  const { type, id, w, h, style, ...beside } = item;
  const given: StoredProps = { ...beside, ...(!isRecord(style) && { style }), ...(isRecord(item.props) && item.props) };
  const described = Object.entries(widgetOf(item)?.props ?? {});
  const own = described.flatMap(([key, each]) => {
    const value = given[key] ?? (key === 'align' && each.enum?.includes('middle') ? textAligns[align] : undefined);
    return value === undefined ? [] : [[key, storedValue(each, value)]];
  });
  return Object.fromEntries(own);
}

export function describedLabel({ type }: DescribedItem, props: StoredProps): string {
  const value = drawnProps(type as string, props)[textProp(type as string) ?? ''];
  return typeof value === 'string' ? value : '';
}
