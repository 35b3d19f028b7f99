import type { Change } from '#contract/rooms/changes.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Group } from './QZ_Group.ts';
import { openPage, services } from './services.ts';
import { noteProperty } from './undo/step.ts';
import { isSame } from './values.ts';

/** An owner of stored properties: a component or a group. */
export type Owner = QZ_Component | QZ_Group;

export const isGroup = (item: Owner): item is QZ_Group => 'GROUPOBJ' in item;

/** Locked against moving and resizing. */
export const isLocked = (item: Owner): boolean => (isGroup(item) ? item.locked : item.transformLock);

export function setLocked(item: Owner, isLocked: boolean): void {
  if (isGroup(item)) item.locked = isLocked;
  else item.transformLock = isLocked;
}

/** Whether an item is still on its page. It may have been deleted, also by an undo or a co-editor, and a group with all its members. */
export const isPresent = (item: Owner): boolean => (isGroup(item) ? item.children.size() > 0 : item.onPage !== null);

/** Keeps the stored values of a component or a group; its fields read and write them here. */
export abstract class PropertyStore {
  readonly settings: { readonly properties: Record<string, unknown> };

  constructor(readonly owner: Owner) {
    this.settings = { properties: { ...owner.defaults } };
  }

  /** The present store of the owner's values: the owner may have been deleted meanwhile, or created anew. */
  abstract get current(): PropertyStore | null;

  /** The record that tells co-editors the present value of a property. */
  abstract changeOf(name: string, before?: unknown): Change;

  /** `before` is the value that co-editors still have. */
  share(name: string, before?: unknown): void {
    const page = openPage();
    if (page) services().rtc?.changeSync(this.changeOf(name, before), page);
  }

  /** What assigning a field does: an edit under way records it. */
  write(name: string, value: unknown): void {
    const old = this.settings.properties[name];
    if (isSame(old, value)) return;
    noteProperty(this, name, old);
    this.setProperty(name, value);
  }

  /** Stores a value, without an undo entry and without telling anyone. */
  setProperty(name: string, value: unknown): void {
    this.settings.properties[name] = value;
  }
}
