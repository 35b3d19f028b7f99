import { matchesSearch } from '#contract/search.ts';
import type { LibraryItem } from '../../components/library/LibraryProvider.ts';
import { sought } from '../../components/library/sought.ts';
import { type CatalogueItem, catalog, commonWidgets } from './drawing/catalogue.ts';
import { namesOfIcon, namesOfWidget } from './drawing/further-names.ts';
import { iconNames, iconSvg } from './drawing/icons.ts';
import { WIDGETS } from './drawing/registry.ts';
import { tile } from './drawing/tile.ts';

/** A widget, and what it starts with. */
export interface OfferedWidget {
  readonly key: string;
  readonly props?: Readonly<Record<string, unknown>>;
}

export type WidgetItem = LibraryItem<OfferedWidget>;

/** The size of a widget's tile in pixels, without the words beneath it. */
export const widgetTile = [120, 76] as const;

/** The widgets of each category. */
export const widgetPacks = (): { id: string; name: string; items: readonly WidgetItem[] }[] =>
  catalog().map(({ id, label, items }) => ({ id, name: label, items: items.map((item) => widgetItem(item.key, label, item)) }));

/** The widgets that a screen of this size needs most. */
export const commonItems = (size: Parameters<typeof commonWidgets>[0]): WidgetItem[] => commonWidgets(size).map((key) => widgetItem(key));

export const iconWidgets = (): WidgetItem[] =>
  iconNames.map((name) => ({
    label: name.replaceAll('-', ' '),
    group: 'Icons',
    payload: { key: 'icon', props: { name } },
    get thumb() {
      return iconSvg(name, 20, 'currentColor');
    },
  }));

/** Searches widgets by their names, also those that others use for them, and by kinds and categories. */
export function findItems(items: readonly WidgetItem[], search: string): readonly WidgetItem[] {
  const words = sought(search);
  return words
    ? items.filter(({ label, group, payload }) => matchesSearch(`${label} ${payload.key} ${group} ${furtherNames(payload)}`, words))
    : items;
}

const furtherNames = ({ key, props }: OfferedWidget) => (typeof props?.name === 'string' ? namesOfIcon(props.name) : namesOfWidget(key));

/** An item of the library, whose tile is drawn when it comes into view. */
function widgetItem(key: string, group = '', { label, preset, w = 0, h = 0, props = {} }: Partial<CatalogueItem> = {}): WidgetItem {
  const thumb = preset ? { w, h, props } : undefined;
  return {
    label: label ?? WIDGETS.get(key)?.label ?? key,
    group,
    payload: { key, ...(preset && { props: { _preset: preset } }) },
    get thumb() {
      return tile(key, 'outline', ...widgetTile, thumb);
    },
  };
}
