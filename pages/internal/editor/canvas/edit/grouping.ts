import { guidGenerator } from '../../../common/utils/ids.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** Groups from the selection. */
export const groupingOperations = {
  /** Makes one group of several selected items. */
  groupComponents(): void {
    const { page, selected, editor } = this;
    if (!page || selected.length < 2) return;
    const { groupManager } = page;
    const group = groupManager.ensureGroup(guidGenerator());
    QZ_ChangeManager.edit([group], () => {
      group.parent = editor.currentGroupEdit ?? '';
      for (const item of selected) groupManager.addGroup(group.GROUPID, item);
    });
    editor.selectItems([group]);
  },

  /** Dissolves the selected groups and selects what lay in them. */
  ungroupComponents(): void {
    const groups = this.selected.filter(isGroup);
    const others = this.selected.filter((item) => !isGroup(item));
    const members = groups.flatMap((group) => group.children.toArray());
    QZ_ChangeManager.edit(groups, ({ GROUPID, manager }) => manager.clearGroup(GROUPID));
    this.editor.selectItems([...others, ...members]);
  },
} satisfies ThisType<EditManager>;
