import type { Point } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { growToText, shrinkToBox } from '../components/base/fitting-size.ts';
import { startByHand } from '../components/base/hand-drawn.ts';
import { kindNames, loadedKinds, loadKind } from '../components/base/kinds.ts';
import type { QZ_Note2 } from '../components/notes/QZ_Note2.ts';
import { type CompactComponent, type CompactLayout, compactOf, decompressFromAI, getConnectorSides } from '../model/compact-form.ts';
import type { EndPoints, QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** The target of a layout on a page. */
export interface Ground {
  readonly page: QZ_Page;
  /** The layout's own origin. */
  readonly at: Readonly<Point>;
  /** Components that were there before, by the ids by which the layout names them. They take only what it says of them. */
  readonly known?: ReadonlyMap<string, QZ_Component>;
}

/** Puts components onto a page, inside an edit, in the order of the layout. Answers them in that order. */
type Place = (ground: Ground) => QZ_Component[];

/** Loads the code of all that a layout names. What this version does not know is left out. */
export async function prepareLayout(editor: EditorController, layout: CompactLayout): Promise<Place> {
  const records = compactOf(layout).filter(({ t }) => !t || kindNames.includes(t));
  await Promise.all([...new Set(records.map(({ t }) => t))].map((name) => name && loadKind(name)));
  return (ground) => {
    const placed = records.flatMap((record) => {
      const component = (record.id && ground.known?.get(record.id)) || create(editor, record);
      return component ? [{ record, component }] : [];
    });
    const byId = new Map(placed.flatMap(({ record, component }) => (record.id ? [[record.id, component] as const] : [])));
    for (const { record, component } of placed) decompressFromAI(record, component, ground.at);
    const shapes = placed.flatMap(({ component }) => (component.TRANSFORM ? [] : component));
    for (const { record, component } of placed) {
      if (component.CONNECTOR && !component.onPage && !record.from && !record.to) attachToNearest(component, shapes);
      if (record.from || record.to) join(record, component, (id) => byId.get(id) ?? ground.page.getComponentByCID(id));
      if (component.onPage) continue;
      ground.page.addComponent(component);
      // A section goes beneath what it is to hold.
      if (component.SECTION && ground.page.frames) ground.page.place(component, ground.page.frames.levelFor(component));
    }
    // Nobody knows beforehand how much a model writes.
    for (const { record, component } of placed) {
      if (!record.text) continue;
      if (component.NAME === 'QZ_Note2') shrinkToBox(component as QZ_Note2);
      if (ground.known?.has(record.id ?? '')) growToText(component);
    }
    group(ground.page, placed);
    return placed.map(({ component }) => component);
  };
}

function create(editor: EditorController, { t }: CompactComponent): QZ_Component | undefined {
  const kind = loadedKinds.get(t);
  if (!kind) return undefined;
  const component = Object.assign(new kind.Component(), { eid: guidGenerator(), cid: guidGenerator() });
  if (editor.isSketchy) startByHand(component);
  component.prepare?.();
  return component;
}

/** A connector whose shapes are not there is left as a free line. */
function join({ from, to }: CompactComponent, connector: QZ_Component, find: (id: string) => QZ_Component | null | undefined): void {
  const [start, end] = [from, to].map((joint) => joint && find(joint.id));
  const facing = start && end && getConnectorSides(start, end);
  const attach = (shape: QZ_Component, side = '') => ({ compid: shape.cid, GROUP: false, side });
  if (start) Object.assign(connector, { startComp: attach(start, from?.side ?? facing?.fromSide ?? 'right') });
  if (end) Object.assign(connector, { endComp: attach(end, to?.side ?? facing?.toSide ?? 'left') });
}

/** How near to the middle of a shape the end of a line joins it, if the line names none. */
const reach = 50;

/** A line that only says where it ends belongs to what lies there. */
function attachToNearest(connector: QZ_Component, shapes: readonly QZ_Component[]): void {
  const { startX, startY, endX, endY } = connector.ecoordinates as EndPoints;
  const attached = (x: number, y: number) => {
    const near = shapes
      .map((shape) => ({ shape, dx: x - shape.x - shape.width / 2, dy: y - shape.y - shape.height / 2 }))
      .filter(({ dx, dy }) => Math.hypot(dx, dy) < reach)
      .sort((one, other) => Math.hypot(one.dx, one.dy) - Math.hypot(other.dx, other.dy))[0];
    if (!near) return undefined;
    const { shape, dx, dy } = near;
    const side = Math.abs(dx) > Math.abs(dy) ? (dx > 0 ? 'right' : 'left') : dy > 0 ? 'bottom' : 'top';
    return { compid: shape.cid, GROUP: false, side };
  };
  const [startComp, endComp] = [attached(startX, startY), attached(endX, endY)];
  if (startComp) Object.assign(connector, { startComp });
  // What leads from a shape to itself leads nowhere.
  if (endComp && endComp.compid !== startComp?.compid) Object.assign(connector, { endComp });
}

/** Makes the groups that the records number, the innermost first. */
function group(
  { groupManager }: QZ_Page,
  placed: readonly { readonly record: CompactComponent; readonly component: QZ_Component }[],
): void {
  const paths = new Map<string, string>();
  for (const { record, component } of placed) {
    if (typeof record.g !== 'string' || !/^\d+(\/\d+)*$/.test(record.g)) continue;
    let parent = '';
    const numbers = record.g.split('/');
    for (const [depth] of numbers.entries()) {
      const path = numbers.slice(0, depth + 1).join('/');
      const gid = paths.get(path) ?? guidGenerator();
      if (!paths.has(path)) Object.assign(groupManager.ensureGroup(gid), { parent });
      paths.set(path, gid);
      parent = gid;
    }
    component.GROUPID = parent;
  }
}
