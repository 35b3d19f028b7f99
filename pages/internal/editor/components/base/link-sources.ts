import type { Box } from '#common/utils/geometry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { outerBox } from '../../model/box-around.ts';
import { type ActionSource, eventIds, hasInteractions } from '../../model/interactions.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component, WindowBox } from '../../model/QZ_Component.ts';
import { itemAt, linksItems, playedBy, withAround } from './played.ts';

/**
 * The sources of actions under the pointer, from the top: an item before its list, a member before its group, last the groups whose gaps it
 * is in.
 */
export function sourcesAt(editor: EditorController, event: MouseEvent): ActionSource[] {
  const hit = editor.loadedComponentsAt(event).flatMap((owner): ActionSource[] => {
    const groups = owner.onPage?.groupManager.withParents(owner.GROUPID) ?? [];
    return [...withAround(owner, itemAt(owner, event)), { owner }, ...groups.map((group) => ({ owner: group }))];
  });
  const groups = editor.loadedPages.flatMap(({ groupManager }) => groupManager.groups).filter(hasInteractions);
  const around = groups.filter((group) => isShown(group) && isUnder(editor, group, event)).map((owner) => ({ owner }));
  return [...hit, ...around].filter((source, index, all) => all.findIndex((other) => isSameSource(other, source)) === index).filter(isLink);
}

export const isSameSource = (one: ActionSource, other: ActionSource): boolean => one.owner === other.owner && one.item === other.item;

/** A link with the box that it fills, in page units. */
export interface PlacedLink extends ActionSource {
  readonly box: Box;
}

/** What has links on the shown pages, or may have some within it. Of thousands, most have none. */
export function linkedOn({ loadedPages }: EditorController): Owner[] {
  const linked: Owner[] = [];
  for (const { childComponents, groupManager } of loadedPages)
    for (const owners of [childComponents.data, groupManager.groups])
      for (const owner of owners) if (hasInteractions(owner) || linksItems(owner) || 'linkOfItem' in owner) linked.push(owner);
  return linked;
}

/** The links on the shown pages, or those of these owners. */
export const linksOn = (editor: EditorController, owners: readonly Owner[] = linkedOn(editor)): PlacedLink[] =>
  owners.filter(isShown).flatMap((owner): PlacedLink | PlacedLink[] => {
    if (isLink({ owner })) return { owner, box: shownBox(owner) };
    if (isGroup(owner)) return [];
    const items = [...owner.element.querySelectorAll<HTMLElement>('[data-item]')];
    return items.flatMap((element) => {
      const source = withAround(owner, element.dataset.item).find(isLink);
      return source ? { ...source, box: pageBox(editor, element.getBoundingClientRect()) } : [];
    });
  });

export const membersOf = (owner: Owner): QZ_Component[] => (isGroup(owner) ? owner.components : [owner]);

export const isShown = (owner: Owner): boolean => membersOf(owner).some((component) => component.isShown);

/** The box in which an item is seen: what replaces something stands in its place. */
export function shownBox(owner: Owner): Box {
  const { x, y, width, height } = outerBox(owner);
  const { offset = { x: 0, y: 0 } } = membersOf(owner)[0]?.viewed ?? {};
  return { x: x + offset.x, y: y + offset.y, width, height };
}

export function isUnder(editor: EditorController, owner: Owner, event: MouseEvent): boolean {
  const { x, y } = editor.canvas.toPage(event, editor.SCALE);
  const box = shownBox(owner);
  return x >= box.x && y >= box.y && x <= box.x + box.width && y <= box.y + box.height;
}

const isLink = (source: ActionSource) => eventIds.some((event) => playedBy(source, event).length > 0);

/** Where something lies on the page that shows there in the window. */
export function pageBox({ canvas, SCALE }: EditorController, { left, top, width, height }: WindowBox): Box {
  return { ...canvas.toPage({ clientX: left, clientY: top }, SCALE), width: width / SCALE, height: height / SCALE };
}
