import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** Puts items into a group, or with the empty id into none, at the height that they have among `siblings`, topmost first. One undo step. */
export function moveLayers(page: QZ_Page, moved: readonly Owner[], gid: string, siblings: readonly Owner[]): void {
  const { groupManager, stackOrder } = page;
  const components = groupManager.componentsOf(moved);
  const at = siblings.findIndex((sibling) => moved.includes(sibling));
  const isStaying = (sibling: Owner) => !moved.includes(sibling);
  // A neighbour may be the group that the items are leaving.
  const restOf = (owner?: Owner) => (owner ? groupManager.componentsOf([owner]).filter((each) => !components.includes(each)) : []);
  const below = restOf(siblings.slice(at).find(isStaying)).at(-1);
  const above = restOf(siblings[at - 1])[0];
  QZ_ChangeManager.edit([page], () => {
    for (const item of moved) {
      if (isGroup(item)) item.parent = gid;
      else item.GROUPID = gid;
    }
    const neighbour = below ?? above;
    if (!neighbour) return;
    for (const component of below ? components.toReversed() : components) {
      const [own, other] = [stackOrder.getItemIndex(component), stackOrder.getItemIndex(neighbour)];
      page.place(component, other + (below ? 1 : 0) - (own < other ? 1 : 0));
    }
  });
}
