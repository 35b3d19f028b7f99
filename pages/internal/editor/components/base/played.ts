import { type Action, type ActionSource, actionsOf, createMigrateAction, type EventId, hasInteractions } from '../../model/interactions.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { hasItems } from './items.ts';

/** A component with items that have actions and lie in each other, such as the cells of a table. */
export interface ActingItems {
  /** The items that an item lies in. */
  itemsAround(item: string): string[];
  /** The link of an item, in the older form. */
  linkOfItem(item: string): string | undefined;
}

/** The actions that an event plays. A click on an item of a list also follows the item's own link. */
export function playedBy(source: ActionSource, event: EventId): Action[] {
  const { owner, item } = source;
  const actions = hasInteractions(owner) ? actionsOf(source, event) : [];
  if (event !== 'qz_event_mouseclick' || item === undefined || isGroup(owner)) return actions;
  const link = createMigrateAction(
    linksItems(owner) ? owner.linkArray[item] : (owner as QZ_Component & Partial<ActingItems>).linkOfItem?.(item),
    '',
  );
  return link ? [...actions, link] : actions;
}

/** The item of a component that lies under the pointer. */
export const itemAt = ({ element }: QZ_Component, { clientX, clientY }: MouseEvent): string | undefined =>
  document
    .elementsFromPoint(clientX, clientY)
    .map((each) => each.closest<HTMLElement>('[data-item]'))
    .find((item) => element.contains(item))?.dataset.item;

/** An item, and the items that it lies in. */
export const withAround = (owner: QZ_Component & Partial<ActingItems>, item?: string): ActionSource[] =>
  item === undefined ? [] : [item, ...(owner.itemsAround?.(item) ?? [])].map((item) => ({ owner, item }));

export const linksItems = (owner: Owner): owner is QZ_Component & { linkArray: Readonly<Record<string, string>> } =>
  !isGroup(owner) && hasItems(owner) && owner.pageSetLink;
