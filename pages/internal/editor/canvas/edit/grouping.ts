import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { withoutMarks } from '../../model/riding.ts';
import type { EditManager } from './EditManager.ts';

/** Makes one group of several selected items. What is said about one of them goes with that, in the group too. */
export function groupComponents({ page, selected, editor }: EditManager): void {
  if (!page || selected.length < 2) return;
  const others = withoutMarks(page, selected);
  const members = others.length > 1 ? others : selected;
  const made: Owner[] = [];
  QZ_ChangeManager.edit([page.groupManager], (groups) => made.push(groups.join(members, editor.currentGroupEdit ?? '')), {
    reselect: true,
  });
  editor.selectItems(made);
}

/** Dissolves the selected groups and selects what lay in them. */
export function ungroupComponents({ selected, editor }: EditManager): void {
  const groups = selected.filter(isGroup);
  const others = selected.filter((item) => !isGroup(item));
  const members = groups.flatMap((group) => group.children.toArray());
  QZ_ChangeManager.edit(groups, ({ GROUPID, manager }) => manager.clearGroup(GROUPID), { reselect: true });
  editor.selectItems([...others, ...members]);
}
