import type { Box } from '#common/utils/geometry.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { boxAround } from './box-around.ts';
import type { OrderedList } from './OrderedList.ts';
import { isGroup, type Owner, PropertyStore } from './PropertyStore.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_GroupManager } from './QZ_GroupManager.ts';
import { openPage } from './services.ts';
import { withProperties } from './with-properties.ts';

abstract class StoredGroup {
  declare readonly defaults: object;
  readonly e2xml: PropertyStore = new GroupStore(this as unknown as QZ_Group);
}

/** Some components of a page, and other groups, that are handled as one. Its fields are undone and shared as those of components are. */
export class QZ_Group extends withProperties(StoredGroup, {
  groupname: '',
  /** The group that this one lies in. */
  parent: '',
  /** Marks the primary group, of which a page has at most one. */
  primary: false,
  HIDE: false,
  /** Locked against moving and resizing. */
  locked: false,
  size: false,
  /** The symbol that the group is an instance of. */
  symbolid: '',
  /** What the group does in the viewer, as JSON text. */
  interactJson: '',
  /** A link of the older form. */
  link: '',
}) {
  readonly GROUPOBJ = true;
  /** Attributes that the model does not understand. They are written back as they came. */
  unread = '';

  constructor(
    readonly GROUPID: string,
    readonly manager: QZ_GroupManager,
  ) {
    super();
  }

  /** The direct members, bottom first, the groups among them last. */
  get children(): OrderedList<Owner> {
    return this.manager.childrenOf(this);
  }

  /** All its components, also those in groups of it. */
  get components(): QZ_Component[] {
    return this.children.data.flatMap((member) => (isGroup(member) ? member.components : member));
  }

  /** The box around all that it shows. */
  get box(): Box {
    return boxAround(this.components.map(({ outerBox }) => outerBox));
  }

  moveBy(dx: number, dy: number): void {
    for (const component of this.components) component.moveBy(dx, dy);
  }
}

class GroupStore extends PropertyStore {
  declare readonly owner: QZ_Group;

  get current(): PropertyStore | null {
    return openPage()?.groupManager === this.owner.manager ? this : null;
  }

  override setProperty(name: string, value: unknown): void {
    super.setProperty(name, value);
    this.owner.manager.regroup();
    if (name === 'parent' || name === 'HIDE') for (const component of this.owner.components) component.render(name);
  }

  changeOf(name: string): Change {
    const { GROUPID: gid, HIDE, locked, link } = this.owner;
    if (name === 'locked') return { type: locked ? 'lockGroup' : 'unlockGroup', gid };
    if (name === 'HIDE') return { type: 'updateVisibility', nodeId: `qzgrp_${gid}`, shide: HIDE };
    if (name === 'link') return { type: 'linkGroup', gid, component: { link, GROUP: true, GROUPID: gid } };
    return { type: 'updateGroup', groupId: gid, [name]: this.settings.properties[name] };
  }
}
