import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** Groups from the selection. */
export const groupingOperations = {
  /** Makes one group of several selected items. */
  groupComponents(): void {
    const { page, selected, editor } = this;
    if (!page || selected.length < 2) return;
    const made: Owner[] = [];
    QZ_ChangeManager.edit([page.groupManager], (groups) => made.push(groups.join(selected, editor.currentGroupEdit ?? '')), {
      reselect: true,
    });
    editor.selectItems(made);
  },

  /** Dissolves the selected groups and selects what lay in them. */
  ungroupComponents(): void {
    const groups = this.selected.filter(isGroup);
    const others = this.selected.filter((item) => !isGroup(item));
    const members = groups.flatMap((group) => group.children.toArray());
    QZ_ChangeManager.edit(groups, ({ GROUPID, manager }) => manager.clearGroup(GROUPID), { reselect: true });
    this.editor.selectItems([...others, ...members]);
  },
} satisfies ThisType<EditManager>;
