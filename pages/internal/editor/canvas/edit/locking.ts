import { display_ActionIndicator } from '#common/utils/notices.ts';
import { isGroup, type Owner, setLocked } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

/** Locking against moving and resizing, and what else is set back on the selection. */
export const lockingOperations = {
  /** A component in a group is locked on its own only while that group is edited. */
  lockComponent(): void {
    if (this.selected.length > 0) display_ActionIndicator('Locked selected...');
    const { currentGroupEdit } = this.editor;
    const isFree = (item: Owner) => isGroup(item) || item.GROUPID === '' || item.GROUPID === currentGroupEdit;
    this.setLock(this.selected.filter(isFree), true);
  },

  /** Unlocks the selection. When nothing is selected, that is what the open panel shows. */
  unLockComponent(): void {
    const items = this.selected.length > 0 ? this.selected : ((this.editor.lastSetting ?? this.editor.lastQuickSetting)?.items ?? []);
    if (items.length > 0) display_ActionIndicator('Un-Locked selected...');
    this.setLock(items, false);
  },

  setLock(items: readonly Owner[], isLocked: boolean): void {
    QZ_ChangeManager.edit(items, (item) => setLocked(item, isLocked));
    this.editor.selectItems([]);
  },

  /** Groups keep the angles of their members. */
  resetRotation(): void {
    if (this.selected.length > 0) display_ActionIndicator("Reset rotation angle to '0'...");
    QZ_ChangeManager.edit(this.selected, (item) => {
      if (!isGroup(item)) item.angle = 0;
    });
    this.editor.selectItems([]);
  },

  /** Shows all that is hidden on the page. */
  showAllHandler(): void {
    const { page } = this;
    if (!page) return;
    page.layerLevel = -1;
    const hidden = [...page.childComponents, ...page.groupManager.groups].filter(({ HIDE }) => HIDE);
    QZ_ChangeManager.edit(hidden, (item) => Object.assign(item, { HIDE: false }), { reselect: true });
    if (hidden.length > 0) qz_main.rtc?.changeSync({ type: 'showAllLayers', repeats: true }, page);
  },
} satisfies ThisType<EditManager>;
