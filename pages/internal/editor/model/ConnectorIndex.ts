import { boxAround, type TurnedBox, uprightBox } from './box-around.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Group } from './QZ_Group.ts';
import type { QZ_Page } from './QZ_Page.ts';
import { toFormOf } from './values.ts';

/** A component that follows what it is joined to. */
export interface JoiningComponent {
  /** What it is joined to may have changed, and with `isDragged` will again in the next frame. */
  followEnds(isDragged?: boolean): void;
  /** What it is joined to is gone. Its end stays at the box that `boxOf` makes of the last one, without any where it was drawn. */
  keepEnd(id: string, boxOf: (left?: TurnedBox) => TurnedBox | undefined, isStep?: boolean): void;
}

type Connector = QZ_Component & Partial<JoiningComponent>;

/** An index of the connectors of a page, by what they join. It is read from the connectors themselves, so it cannot go stale. */
export class ConnectorIndex {
  /** Counts up whenever something has changed that a route may depend on. */
  changes = 0;
  private index: Map<string, Set<Connector>> | null = null;
  /** What each connector in the index joins. */
  private readonly known = new Map<Connector, readonly string[]>();

  constructor(private readonly page: QZ_Page) {}

  /** The connectors that are joined to a component, by its `cid`, or to a group. */
  joinedTo(id: string): Connector[] {
    return [...(this.byJoinedId.get(id) ?? [])];
  }

  /** The connectors with both ends among these components and the groups that they make up, unless they are among them already. */
  between(components: readonly QZ_Component[]): QZ_Component[] {
    const ids = this.idsOf(components);
    const chosen = new Set(components);
    const joined = new Set([...ids].flatMap((id) => this.joinedTo(id)));
    return [...joined].filter((connector) => !chosen.has(connector) && connector.joinedIds?.every((id) => ids.has(id)));
  }

  /** The given components, without the connectors that would stay where they are when these move. */
  movableOf(components: readonly QZ_Component[]): QZ_Component[] {
    if (!components.some(({ joinedIds }) => joinedIds)) return [...components];
    const ids = this.idsOf(components);
    return components.filter(({ joinedIds = [] }) => joinedIds.every((id) => ids.has(id) || !this.isOnPage(id)));
  }

  /** A component leaves the page: connectors that stay end where it lay. They store that, so that windows which open later know it too. */
  lose({ cid, x, y, width, height, angle }: QZ_Component): void {
    this.keepEnds(cid, () => ({ x, y, width, height, angle }));
  }

  /**
   * Keeps the ends of connectors when members leave a group in the step under way: those that are joined to it end where it lay, once
   * nothing is left of it. That is a part of the step, as others may see another part of the group leave last.
   */
  leaveGroup({ GROUPID, components }: QZ_Group, members: readonly QZ_Component[]): void {
    if (!this.byJoinedId.has(GROUPID)) return;
    const shapes = [...new Set([...components, ...members])].filter(({ CONNECTOR }) => !CONNECTOR);
    if (shapes.length > 0) this.keepEnds(GROUPID, () => ({ ...boxAround(shapes.map(uprightBox)), angle: 0 }), true);
  }

  /** Whether connectors are joined to a component that is gone. */
  isLost(cid: string): boolean {
    return this.byJoinedId.has(cid) && !this.isOnPage(cid);
  }

  /** A co-editor who had not heard that it is gone has moved it. */
  moveLost(cid: string, propName: string, value: unknown): void {
    const place = { ecoordinates: value, esize: value, eangle: { angle: value } }[propName];
    if (place) this.keepEnds(cid, (left) => left && ((toFormOf(left, { ...left, ...place }) as TurnedBox | undefined) ?? left));
  }

  private keepEnds(id: string, boxOf: (left?: TurnedBox) => TurnedBox | undefined, isStep = false): void {
    this.changes++;
    for (const connector of this.joinedTo(id)) {
      connector.keepEnd?.(id, boxOf, isStep);
      connector.followEnds?.();
    }
  }

  /** Redraws the connectors of a component, and those of the groups around it. */
  updateConnection({ cid, GROUPID, isHeld }: QZ_Component): void {
    this.changes++;
    if (this.byJoinedId.size === 0) return;
    const groups = this.page.groupManager.withParents(GROUPID);
    for (const id of [cid, ...groups.map((group) => group.GROUPID)]) {
      for (const connector of this.byJoinedId.get(id) ?? []) connector.followEnds?.(isHeld);
    }
  }

  updateAllConnections(): void {
    for (const joined of this.byJoinedId.values()) {
      for (const connector of joined) connector.followEnds?.();
    }
  }

  /** Takes the connectors of something off the page. Inside an edit it can be undone. */
  removeConnection(id: string): void {
    for (const { eid } of this.joinedTo(id)) this.page.removeComponent(eid);
  }

  /** Removes the connectors of a component that has just left the page, and of the groups that it has left empty. */
  removeLoose({ cid, GROUPID }: QZ_Component): void {
    const groups = this.page.groupManager.withParents(GROUPID).filter((group) => this.byJoinedId.has(group.GROUPID));
    this.removeConnection(cid);
    for (const group of groups) if (group.components.every(({ joinedIds }) => joinedIds)) this.removeConnection(group.GROUPID);
  }

  /** A connector has come, or may be joined to something else. */
  follow(connector: Connector): void {
    this.changes++;
    const { joinedIds } = connector;
    if (!this.known.get(connector)?.every((id, end) => id === joinedIds?.[end])) this.reset();
  }

  /** A connector has left the page. The others are not looked for anew: hundreds may leave with what they join. */
  leave(connector: Connector): void {
    this.changes++;
    for (const id of this.known.get(connector) ?? []) {
      const joined = this.index?.get(id);
      joined?.delete(connector);
      if (joined?.size === 0) this.index?.delete(id);
    }
    this.known.delete(connector);
  }

  /** The page has other components. */
  reset(): void {
    this.changes++;
    this.index = null;
    this.known.clear();
  }

  private get byJoinedId(): Map<string, Set<Connector>> {
    if (this.index) return this.index;
    const index = new Map<string, Set<Connector>>();
    for (const component of this.page.childComponents) {
      const { joinedIds } = component;
      if (!joinedIds) continue;
      this.known.set(component, joinedIds);
      for (const id of joinedIds) if (id) index.set(id, (index.get(id) ?? new Set()).add(component));
    }
    this.index = index;
    return index;
  }

  private idsOf(components: readonly QZ_Component[]): Set<string> {
    const chosen = new Set(components);
    const groups = new Set(components.flatMap(({ GROUPID }) => this.page.groupManager.withParents(GROUPID)));
    const whole = [...groups].filter((group) => group.components.every((member) => chosen.has(member)));
    const shapes = components.filter(({ joinedIds }) => !joinedIds);
    return new Set([...shapes.map(({ cid }) => cid), ...whole.map(({ GROUPID }) => GROUPID)]);
  }

  private isOnPage(id: string): boolean {
    return Boolean(this.page.getComponentByCID(id) ?? this.page.groupManager.getGroupByID(id));
  }
}
