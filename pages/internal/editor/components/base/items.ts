import { html, nothing, type TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { markup } from '#common/templates.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { withIcon } from './control.ts';
import { type Icon, inlineStyle } from './properties.ts';

/** A value for some of the items, by their position from 0. */
type ByItem = Readonly<Record<string, string>>;

export interface Items extends ReturnType<typeof items> {}
/** The text is a list of items: one in each line, or, where the kind says `HVALUES`, between commas. It goes after `text()`. */
export const items = (text: string) => ({
  text,
  /** Event, type and target of an item's link, joined by ":--:". */
  linkArray: {} as ByItem,
  pageSetLink: false,
  highlightOnEvent: false,
});

/** The property with an icon for each item. */
export const itemIcons = (iconArray: ByItem = {}) => ({ iconArray, iconPlace: 'left' as NonNullable<Icon['iconPlace']> });

/** The property that says which item is selected; -1 for none. */
export const selectedItem = (selectedIndex = 0) => ({ selectedIndex });

/** The property that says which items are selected, of which there can be any number. */
export const selectedItems = () => ({ selectedIndexes: [0] as readonly number[] });

export type ItemChoices = Partial<ReturnType<typeof itemIcons> & ReturnType<typeof selectedItem> & ReturnType<typeof selectedItems>>;

export interface ShownListItem extends Icon {
  readonly index: number;
  /** Rich text, with the blanks around it: they say how deep a node of a tree lies. */
  readonly text: string;
  readonly isSelected: boolean;
}

export const hasItems = (component: QZ_Component): component is QZ_Component & Items => 'linkArray' in component && 'text' in component;

/** Splits a text into items. Empty ones count too, since icons and links go by position. */
export function splitItems(text: string, isInRow = false): string[] {
  if (isInRow) return text.split(',');
  return text.split(text.includes('\n') ? /\r?\n/ : '\r');
}

export function itemsOf(
  component: Pick<QZ_Component, 'HVALUES'> & Partial<Pick<QZ_Component, 'viewed'>> & Pick<Items, 'text'> & ItemChoices,
): ShownListItem[] {
  const { iconArray, iconPlace = 'left', selectedIndex, viewed } = component;
  const selectedIndexes = viewed?.items ?? component.selectedIndexes;
  return splitItems(component.text, component.HVALUES).map((text, index) => ({
    index,
    text,
    icon: iconArray?.[index] ?? '',
    iconPlace,
    isSelected: viewed?.item === undefined ? (selectedIndexes?.includes(index) ?? index === selectedIndex) : index === viewed.item,
  }));
}

/**
 * Draws one item with its icon, after a `lead` such as a bullet, which stands where the words begin: on the right of Arabic ones. A click finds
 * its position in `data-item`.
 */
export function item(shown: ShownListItem, own?: StyleInfo, lead: unknown = nothing): TemplateResult {
  const hasLead = lead !== nothing;
  const text = html`<span class="kind-label" dir=${hasLead ? nothing : 'auto'}>${markup(shown.text.trim() || '\u200b')}</span>`;
  return html`<div class="kind-item" dir=${hasLead ? 'auto' : nothing} data-item=${shown.index} style=${own ? inlineStyle(own) : nothing}>${lead}${withIcon(shown, text)}</div>`;
}
