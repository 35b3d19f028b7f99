/*
 * Builds the interaction rows for a list component and for a component with a selected cell or
 * column. For a list, the tick and link rows of the items come first, then a choice of item, then
 * the events of that choice. The choice is kept in `interact.selectedItems` under the list itself,
 * so that a redraw finds it again. Changes to links and flags go through the controller, and
 * nothing here writes to a component outside `interact.change`.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { checkBox, dropDown, smallButton } from '#common/widgets/controls.ts';
import { type Items, itemsOf } from '../../components/base/items.ts';
import { getRefactoredText } from '../../components/base/layers.ts';
import { row } from '../../components/base/rows.ts';
import { actionsOf, createMigrateAction, eventIds } from '../../model/interactions.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { InteractController } from './InteractController.ts';
import { eventListing } from './listing.ts';

type List = QZ_Component & Items;

const wholeList = 'all';

/** The interactions of a list: a link for each item, and below them the actions of one item. */
export function itemListing(interact: InteractController, list: List): unknown[] {
  const names = namesOf(list);
  // The old link of a list has become an action of the whole.
  const hasOwn = eventIds.some((event) => actionsOf({ owner: list }, event).length > 0);
  // The keys are positions: the names "Home" and "Shop" give { 0: 'Home', 1: 'Shop' }. Where the
  // list has no actions of its own, `hasOwn` is false and its spread adds nothing, so the whole
  // list is not offered.
  const options: Record<string, string> = { ...Object.fromEntries(names.entries()), ...(hasOwn && { [wholeList]: 'Whole list' }) };
  const last = interact.selectedItems.get(list) ?? wholeList;
  // A remembered choice can outlive its option, as when item "4" is remembered and only three
  // items are left, or "all" once the last action of the whole is deleted. The first item takes
  // its place.
  const item = last in options ? last : '0';
  const choose = (next: string) => {
    interact.selectedItems.set(list, next);
    interact.redraw();
  };
  return [
    ...itemLinks(interact, list),
    row('Actions of', dropDown('Actions of', { value: item, write: choose }, options)),
    eventListing(interact, { owner: list, item: item === wholeList ? undefined : item }),
    flag(interact, list, 'Highlight on event', 'highlightOnEvent'),
  ];
}

/** The tick that gives each item a link of its own, and those links. */
export const itemLinks = (interact: InteractController, list: List): unknown[] => [
  flag(interact, list, 'Link each item', 'pageSetLink'),
  list.pageSetLink ? namesOf(list).map((name, index) => itemRow(interact, list, name, index)) : nothing,
];

/**
 * An item whose text is blank after trimming is named by its place, so index 2 reads "Item 3".
 */
const namesOf = (list: List) => itemsOf(list).map(({ text, index }) => getRefactoredText(text).trim() || `Item ${index + 1}`);

/** The actions of a component, or of the cell or column that is selected in it. */
export function targetListing(interact: InteractController, owner: QZ_Component): unknown {
  const target = owner.selectedTarget;
  if (!target) return eventListing(interact, { owner });
  return [
    row('Actions of', html`<span class="qz-clip">${target.name}</span>`),
    eventListing(interact, { owner, item: target.item }),
    flag(interact, owner, 'Highlight on event', 'highlightOnEvent'),
  ];
}

function flag(interact: InteractController, owner: QZ_Component, label: string, name: 'pageSetLink' | 'highlightOnEvent'): TemplateResult {
  // The assignment is handed over as a function, so the controller decides when it runs and for
  // which owner it counts.
  const write = (value: boolean) => interact.change(owner, () => Object.assign(owner, { [name]: value }));
  return checkBox(label, { value: Reflect.get(owner, name), write }, { width: 'wide' });
}

function itemRow(interact: InteractController, list: List, name: string, index: number): TemplateResult {
  const text = list.linkArray[index];
  // Without an action there is nothing to delete: the row then reads "Select link" and leaves out
  // the small button. Deleting writes an empty text as the link.
  const link = createMigrateAction(text, '');
  return html`<div class="interact-row is-wide">
    <button class="interact-name" aria-label="Link of ${name}" @click=${() => interact.linkItem(list, index, link)}>
      ${icon('link')}<span class="qz-clip">${name}</span><span class="qz-clip qz-quiet">${link && text ? pageLabel(text) : 'Select link'}</span>
    </button>
    ${link ? smallButton(`Delete link of ${name}`, 'x', () => interact.setItemLink(list, index, '')) : nothing}
  </div>`;
}

/** The target of an item's link, in a few words. */
export function pageLabel(link: string): string {
  // The first part is skipped: "a:--:page:--:12" gives the type "page" and the target "12". A text
  // with fewer parts leaves the target empty.
  const [, type, target = ''] = link.split(':--:');
  if (type === 'page') return QZ_PagePool.getPage(target)?.pageName ?? 'Not Found';
  const parts = target.split('|--::--|');
  // The name of the component follows a second separator, so the target "p1|--::--|Box" reads
  // "Internal:Box". With any other number of parts only "Internal" is shown.
  if (type === 'internal') return parts.length === 2 ? `Internal:${parts[1]}` : 'Internal';
  return target;
}
