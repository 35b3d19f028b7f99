import { guidGenerator } from '#common/utils/ids.ts';
import { OrderedList } from './OrderedList.ts';
import { isGroup, type Owner } from './PropertyStore.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { QZ_Group } from './QZ_Group.ts';
import type { QZ_Page } from './QZ_Page.ts';

/**
 * The groups of a page. Components and groups say themselves which group they lie in, and a group exists as long as something
 * lies in it. Inside an edit all that is done here can be undone.
 */
export class QZ_GroupManager {
  /** All groups, with those that nothing lies in any more: when an undo brings a member back, the group is as it was. */
  private readonly known = new Map<string, QZ_Group>();
  private members: Map<QZ_Group, OrderedList<Owner>> | null = null;

  constructor(private readonly page: QZ_Page) {}

  /** The groups in the order of their lowest components. */
  get groups(): QZ_Group[] {
    return [...this.sortMembers().keys()];
  }

  getGroupByID(gid: string): QZ_Group | null {
    const members = this.sortMembers();
    const group = this.known.get(gid);
    return group && members.has(group) ? group : null;
  }

  childrenOf(group: QZ_Group): OrderedList<Owner> {
    return this.sortMembers().get(group) ?? new OrderedList();
  }

  /** The components among the items and in the groups among them, each once, bottom first. */
  componentsOf(items: Iterable<Owner>): QZ_Component[] {
    const chosen = new Set(items);
    const isChosen = (component: QZ_Component) =>
      chosen.has(component) || this.withParents(component.GROUPID).some((group) => chosen.has(group));
    return this.page.childComponents.data.filter(isChosen);
  }

  /** Puts a component or a group into a group, which may be a new one. A group never comes to lie in itself. */
  addGroup(gid: string, member: Owner): void {
    if (!isGroup(member)) member.GROUPID = gid;
    else if (gid !== member.GROUPID && !this.isChildGroup(member.GROUPID, gid)) member.parent = gid;
  }

  /** Makes one group of these, inside the group `parent` when one is given. */
  join(members: Iterable<Owner>, parent = '', groupname = ''): QZ_Group {
    const group = Object.assign(this.ensureGroup(guidGenerator()), { parent, groupname });
    for (const member of members) this.addGroup(group.GROUPID, member);
    return group;
  }

  /** Dissolves a group. What lay in it keeps its place on the page, and lies in the group around it if there is one. */
  clearGroup(gid: string): void {
    const group = this.getGroupByID(gid);
    this.page.connections.removeConnection(gid);
    for (const member of group?.children.toArray() ?? []) {
      if (isGroup(member)) member.parent = group?.parent ?? '';
      else member.GROUPID = group?.parent ?? '';
    }
  }

  /** Makes a group the only primary one of the page. */
  setPrimary(primary: QZ_Group | null): void {
    for (const group of this.groups) group.primary = group === primary;
  }

  /** The groups that a group lies in, the nearest first. */
  parentsOf(gid: string): QZ_Group[] {
    const parents = new Set<QZ_Group>();
    const above = (group?: QZ_Group) => (group && !this.liesInItself(group) ? this.known.get(group.parent) : undefined);
    for (let next = above(this.known.get(gid)); next && !parents.has(next); next = above(next)) parents.add(next);
    return [...parents];
  }

  /** Whether group `cid` lies in group `pid`, however deep. */
  isChildGroup(pid: string, cid: string): boolean {
    return this.parentsOf(cid).some(({ GROUPID }) => GROUPID === pid);
  }

  /** Whether the component lies in the group, however deep. */
  isCompInGroup({ GROUPID }: QZ_Component, gid: string): boolean {
    return GROUPID !== '' && (GROUPID === gid || this.isChildGroup(gid, GROUPID));
  }

  /** Whether the group or one around it is an instance of a symbol. */
  isGroupSymbol(gid: string): boolean {
    return this.withParents(gid).some(({ symbolid }) => symbolid);
  }

  /** Whether the group or one around it is hidden. */
  isHidden(gid: string): boolean {
    return this.withParents(gid).some(({ HIDE }) => HIDE);
  }

  /** The group of that id, whether or not something lies in it yet. */
  ensureGroup(gid: string): QZ_Group {
    const group = this.known.get(gid) ?? new QZ_Group(gid, this);
    this.known.set(gid, group);
    return group;
  }

  /** Forgets the groups that nothing lies in, and returns them. */
  dropEmptyGroups(): QZ_Group[] {
    const empty = [...this.known.values()].filter((group) => !this.sortMembers().has(group));
    for (const { GROUPID } of empty) this.known.delete(GROUPID);
    return empty;
  }

  /** Something lies elsewhere than before, or a group has changed. */
  regroup(): void {
    this.members = null;
    this.page.connections.changes++;
    this.page.redraw();
  }

  /** The group and those that it lies in, the nearest first. */
  withParents(gid: string): QZ_Group[] {
    const group = this.known.get(gid);
    return group ? [group, ...this.parentsOf(gid)] : [];
  }

  /**
   * A broken page, or two co-editors at once, can put groups into each other: then each of them lies in no group. What is stored stays,
   * so that all windows see the same, whatever came first.
   */
  private liesInItself(group: QZ_Group): boolean {
    const seen = new Set<QZ_Group>();
    for (let next = this.known.get(group.parent); next && !seen.has(next); next = this.known.get(next.parent)) {
      if (next === group) return true;
      seen.add(next);
    }
    return false;
  }

  private sortMembers(): Map<QZ_Group, OrderedList<Owner>> {
    if (this.members) return this.members;
    const members = new Map<QZ_Group, OrderedList<Owner>>();
    const add = (gid: string, member: Owner) => {
      const group = this.ensureGroup(gid);
      if (!members.has(group)) members.set(group, new OrderedList());
      members.get(group)?.addItem(member);
    };
    for (const component of this.page.childComponents) if (component.GROUPID) add(component.GROUPID, component);
    // The loop also reaches the outer groups that it adds to the map itself.
    for (const group of members.keys()) {
      if (group.parent && !this.liesInItself(group)) add(group.parent, group);
    }
    this.members = members;
    return members;
  }
}
