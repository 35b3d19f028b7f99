import { areOverlapping } from '#common/utils/geometry.ts';
import { groupNotifier } from '#stage/group-notifier.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import { Mark } from './Mark.ts';

/** Editing the members of a group one by one, while all outside it rests. */
export const groupEditingOperations = {
  /** False when the group cannot be edited now. The selection stays with `fromLayers`. */
  performGroupEditing(gid: string, fromLayers = false): boolean {
    if (!this.page?.groupManager.getGroupByID(gid) || !this.isHandlingPointer) return false;
    const selected = fromLayers ? this.selectedItems : [];
    this.closeGroupEditing();
    this.currentGroupEdit = gid;
    this.selectItems(selected);
    const notifier = groupNotifier(() => this.closeGroupEditing());
    this.canvas.floats.append(notifier);
    const group = editedGroup(this)?.box;
    const { left: clientX, top: clientY, width, height } = notifier.getBoundingClientRect();
    const covered = { ...this.canvas.toPage({ clientX, clientY }, this.SCALE), width: width / this.SCALE, height: height / this.SCALE };
    notifier.classList.toggle('is-low', group !== undefined && areOverlapping(group, covered));
    this.redraw();
    return true;
  },

  /** The group is selected as a whole again, unless something else shall be. */
  closeGroupEditing(next?: readonly Owner[]): void {
    const group = editedGroup(this);
    if (!this.currentGroupEdit) return;
    this.currentGroupEdit = null;
    this.canvas.floats.querySelector('.editor-group-notifier')?.remove();
    this.selectItems(next ?? (group ? [group] : []));
    this.redraw();
  },

  /** A press outside the group leaves it. Its connectors do not widen it. */
  checkCloseGroup(x: number, y: number): void {
    if (!this.currentGroupEdit) return;
    const shapes = editedGroup(this)?.components.filter(({ CONNECTOR }) => !CONNECTOR) ?? [];
    const { x: left, y: top, width, height } = boxAround(shapes.map(outerBox));
    const isWithin = x >= left && y >= top && x <= left + width && y <= top + height;
    if (!isWithin) this.closeGroupEditing();
  },
} satisfies ThisType<WritableEditor>;

/** Outlines the open group and the primary one while the user edits. */
export function followGroups(editor: EditorController): void {
  const findOpen = () => {
    // The last member was deleted, or the group was dissolved.
    if (!editedGroup(editor)) editor.closeGroupEditing(editor.selectedItems);
    return editedGroup(editor);
  };
  const findPrimary = () => {
    const groups = editor.isEditing && editor.pageloaded ? editor.page?.groupManager : null;
    return groups?.groups.find(({ primary, GROUPID }) => primary && !groups.isHidden(GROUPID));
  };
  new Mark(editor, 'is-open-group', findOpen).renderNow();
  new Mark(editor, 'qzCompSelectorPrimaryCls', findPrimary).renderNow();
}

function editedGroup(editor: EditorController): QZ_Group | null {
  return (editor.currentGroupEdit && editor.page?.groupManager.getGroupByID(editor.currentGroupEdit)) || null;
}
