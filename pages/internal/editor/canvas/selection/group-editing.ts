import { html, render } from 'lit';
import { outerBox } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import { type Follower, followers } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';
import { QZ_Selector } from './QZ_Selector.ts';

/** Editing the members of a group one by one, while all outside it rests. */
export const groupEditingOperations = {
  /** False when the group cannot be edited now. The selection stays with `fromLayers`. */
  performGroupEditing(gid: string, fromLayers = false): boolean {
    const group = this.page?.groupManager.getGroupByID(gid);
    if (!group || !this.isHandlingPointer) return false;
    const selected = fromLayers ? this.selectedItems : [];
    this.closeGroupEditing();
    this.currentGroupEdit = gid;
    this.selectItems(selected);
    openGroupFrame(this, group);
    return true;
  },

  /** The group is selected as a whole again, unless something else shall be. */
  closeGroupEditing(next?: readonly Owner[]): void {
    const { currentGroupEdit, page } = this;
    if (!currentGroupEdit) return;
    this.currentGroupEdit = null;
    closeGroupFrame?.abort();
    const group = page?.groupManager.getGroupByID(currentGroupEdit);
    this.selectItems(next ?? (group ? [group] : []));
  },

  /** A press outside the group leaves it. */
  checkCloseGroup(x: number, y: number): void {
    const group = this.page?.groupManager.getGroupByID(this.currentGroupEdit ?? '');
    if (!group) return;
    const { x: left, y: top, width, height } = outerBox(group);
    if (x < left || y < top || x > left + width || y > top + height) this.closeGroupEditing();
  },
} satisfies ThisType<EditorController>;

let closeGroupFrame: AbortController | undefined;

/** Shows which group is open, and how to leave it. */
function openGroupFrame(editor: EditorController, group: QZ_Group): void {
  const frame = new QZ_Selector([group]);
  frame.element.classList.add('is-open-group');
  const notifier = Object.assign(document.createElement('div'), { className: 'qz-float editor-group-notifier' });
  render(
    html`<button class="qz-btn is-plain" title="Esc key to Close" @click=${() => editor.closeGroupEditing()}>Close group</button>`,
    notifier,
  );
  const follower: Follower = { followed: group.components, renderNow: () => frame.draw(editor.SCALE) };
  follower.renderNow();
  followers.add(follower);
  editor.canvas.frames.prepend(frame.element);
  editor.canvas.floats.append(notifier);
  closeGroupFrame = new AbortController();
  closeGroupFrame.signal.addEventListener('abort', () => {
    followers.delete(follower);
    frame.element.remove();
    notifier.remove();
  });
}
