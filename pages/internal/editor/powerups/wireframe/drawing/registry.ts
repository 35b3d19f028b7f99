import type { CategoryId } from './categories.ts';
import type { WireframeTheme } from './looks/themes.ts';
import { crop, type DescribedProps, drawnValues, isWordsProp, type Prop, pictureKey, propKind, storedValue } from './props.ts';
import type { WidgetKind } from './widget.ts';

export interface Registered extends WidgetKind {
  readonly cat: CategoryId;
}

/** Props by their keys. */
export type StoredProps = Readonly<Record<string, unknown>>;

const files = import.meta.glob<Record<string, WidgetKind>>(['./widgets/**/*.ts', '!**/*.test.ts'], { eager: true, import: 'default' });
const skinFiles = import.meta.glob<Record<string, WidgetKind['draw']>>(['./skins/*.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
});
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1, -'.ts'.length);

/** The file or the folder of a widget is named after its category. */
const categoryOf = (path: string) => path.split('/')[2]?.replace('.ts', '') as CategoryId;

/** Every widget by its key, which documents store. */
export const WIDGETS: ReadonlyMap<string, Registered> = new Map(
  Object.entries(files).flatMap(([path, widgets]) =>
    Object.entries(widgets).map(([key, widget]) => [key, { ...widget, cat: categoryOf(path) }] as const),
  ),
);

/** What draws a widget otherwise in one theme, by the theme and the widget's key. */
export const SKINS: ReadonlyMap<string, Readonly<Record<string, WidgetKind['draw']>>> = new Map(
  Object.entries(skinFiles).map(([path, skins]) => [nameOf(path), skins]),
);

const propsOf = (type: string): DescribedProps => WIDGETS.get(type)?.props ?? {};

export const drawOf = (type: string, { id }: WireframeTheme): WidgetKind['draw'] | undefined =>
  SKINS.get(id)?.[type] ?? WIDGETS.get(type)?.draw;

export const picProp = (type: string): string | undefined => (propsOf(type)[pictureKey] ? pictureKey : undefined);
export const cropProp = (type: string): string | undefined => (propsOf(type)[crop] ? crop : undefined);

const mainProps = ['text', 'title', 'label', 'name', 'placeholder', 'value', 'brand', 'quote', 'plan'];

/** The prop with the main words of a widget. */
export function textProp(type: string): string | undefined {
  const props = propsOf(type);
  const typed = Object.keys(props).filter((key) => propKind(props[key] as Prop) === 'string' && isWordsProp(key, props[key] as Prop));
  return mainProps.find((key) => typed.includes(key)) ?? typed[0];
}

/** The default props of a widget, free to be changed. */
export const defaults = (type: string): Record<string, unknown> => withDefaults({ type });

/** A node's props as its widget knows them. */
export const withDefaults = ({ type, props = {} }: { type: string; props?: StoredProps }): Record<string, unknown> =>
  Object.fromEntries(Object.entries(propsOf(type)).map(([key, each]) => [key, storedValue(each, props[key])]));

/** A node's props with lists and tables as a widget draws them. */
export const drawnProps = (type: string, props?: StoredProps): StoredProps => drawnValues(propsOf(type), props);
