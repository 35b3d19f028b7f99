import { render } from 'lit';
import type { Point } from '#common/utils/geometry.ts';
import { distance, roundedThrough, towards } from '#common/utils/points.ts';
import type { TurnedBox } from '../../model/box-around.ts';
import type { JoiningComponent } from '../../model/ConnectorIndex.ts';
import type { Handle } from '../../model/Handle.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { withProperties } from '../base/kind.ts';
import { type ConnectorAttachment, endOf, freeEnd, lastPlace, shapeOf, unattached } from './attachment.ts';
import { drawPath } from './draw-path.ts';
import { placeBeside } from './labels.ts';
import { attracted, Path } from './Path.ts';
import { type End, elbowRoute, keptRoute, moved, routeMargin, simplifyPath } from './route.ts';

export { PathPanel as QZ_ConnectorPathSettings, PathToolbar as QZ_ConnectorPathQuickSettings } from './path-panels.ts';

const own = {
  startComp: unattached,
  endComp: unattached,
  /** The room between its heads and the shapes. */
  arrowSpacing: 2,
  /** The connector finds its route itself; false once the user has shaped it. */
  checkIsArrowDirectionProper: true,
  useMidPointReference: true,
};

/** Joins two shapes at right angles. Its route follows from them, so moving one writes nothing here, and every window finds the same. */
export class QZ_ConnectorPath extends withProperties(Path, own) implements JoiningComponent {
  override readonly CONNECTOR = true;
  override readonly kindTitle = 'Connector';
  /** The page of its shapes while the connector is being drawn, and on no page yet. */
  drawnOn: QZ_Page | null = null;
  private isShapeDragged = false;
  /** The position of the element. */
  private corner: Point | undefined;
  private found: { readonly changes: number; readonly points: readonly Point[] } | undefined;
  private route: { readonly from: readonly unknown[]; readonly points: readonly Point[] } | undefined;

  override get joinedIds(): readonly string[] {
    return [this.startComp.compid, this.endComp.compid];
  }

  override get endGap(): number {
    return this.arrowSpacing;
  }

  override get points(): readonly Point[] {
    const changes = this.onPage?.connections.changes;
    if (changes === undefined) return this.findRoute();
    if (this.found?.changes !== changes) this.found = { changes, points: this.findRoute() };
    return this.found.points;
  }

  /** A curve that goes round a shape bows no further in than the route keeps away from it. */
  override pathData(points: readonly Point[]): string {
    const goesRound = this.arrowType === 'curve' && this.checkIsArrowDirectionProper && points.length > 4;
    return goesRound ? roundedThrough(points, 3.5 * routeMargin) : super.pathData(points);
  }

  /** What the user has shaped is saved as it was left. */
  override derived(): object {
    const [startComp, endComp] = [this.startComp, this.endComp].map((attachment) => this.withoutPresent(attachment));
    return { ...super.derived(this.checkIsArrowDirectionProper ? this.points : this.storedPoints), startComp, endComp };
  }

  keepEnd(id: string, boxOf: (left?: TurnedBox) => TurnedBox | undefined, isStep = false): void {
    for (const name of ['startComp', 'endComp'] as const) {
      const attachment = this[name];
      if (attachment.compid !== id) continue;
      const kept = { ...attachment, left: boxOf(attachment.left) };
      if (isStep) this[name] = kept;
      else this.e2xml.setProperty(name, kept);
    }
  }

  /** A route that it finds itself follows the shapes. */
  override movePoints(move: (point: Point) => Point): void {
    const isRouted = this.checkIsArrowDirectionProper && this.joinedEnds.every(Boolean);
    if (!isRouted) this.setPoints(this.storedPoints.map(move));
  }

  override render(changed = ''): void {
    this.onPage?.connections.follow(this);
    this.isShapeDragged = false;
    super.render(changed);
  }

  followEnds(isDragged = false): void {
    this.isShapeDragged = isDragged;
    super.render();
  }

  /** Changes only the line in the element while a shape is dragged: that spares the browser half of its work. */
  override renderNow(): void {
    if (this.corner && this.isShapeDragged && this.isDrawn && !this.isHeld) render(drawPath(this, this.corner), this.element);
    else super.renderNow();
  }

  override draw(): unknown {
    this.corner = { x: this.x, y: this.y };
    return super.draw();
  }

  /** Joins an end to something else, and finds a new route. */
  attach(end: 'startComp' | 'endComp', attachment: ConnectorAttachment): void {
    this[end] = attachment;
    this.redraw();
  }

  /** Forgets how the user has shaped it. */
  redraw(): void {
    this.checkIsArrowDirectionProper = true;
    this.useMidPointReference = true;
    // Writing the same points makes them part of the undo step, which then sends them also to windows that opened the page later.
    this.setPoints(this.points);
  }

  /** Each line can be pushed aside. */
  override handles(): Handle[] {
    const { points } = this;
    const words = this.labelBoxes();
    return points.slice(1).flatMap((next, index): Handle[] => {
      const point = points[index] as Point;
      const isOuter = index === 0 || index === points.length - 2;
      if (distance(point, next) < (isOuter ? 3 * routeMargin : routeMargin)) return [];
      const axis = point.x === next.x ? 'x' : 'y';
      const pull = (to: Point, reach: number) => {
        const lane = attracted(to[axis], [points[index - 1]?.[axis], point[axis], points[index + 2]?.[axis]], reach);
        // The first and the last piece keep a short stretch at their shape, so that the line leaves it at a right angle.
        const before = index === 0 ? [point, towards(point, next, routeMargin)] : points.slice(0, index + 1);
        const after = index === points.length - 2 ? [towards(next, point, routeMargin), next] : points.slice(index + 1);
        const pushed = [before.at(-1), after[0]].map((corner) => moved(corner as Point, axis, lane));
        this.setPoints(simplifyPath([...before, ...pushed, ...after]));
        this.checkIsArrowDirectionProper = false;
      };
      const cursor = axis === 'x' ? 'ew-resize' : 'ns-resize';
      return [{ ...placeBeside(words, point, next), look: 'middle', label: 'Drag to bend', cursor, pull }];
    });
  }

  /** The way of the line, which is found anew only when an end has moved. */
  private findRoute(): readonly Point[] {
    const [start, end] = this.ends;
    if (!start || !end) return this.storedPoints;
    const shaped = this.checkIsArrowDirectionProper ? undefined : this.wayPointsJSON;
    const from = [...valuesOf(start), ...valuesOf(end), shaped, this.useMidPointReference];
    if (this.route?.from.every((value, index) => value === from[index])) return this.route.points;
    this.route = { from, points: (shaped && keptRoute(shaped, start, end)) ?? elbowRoute(start, end, this.useMidPointReference) };
    return this.route.points;
  }

  private get joinedEnds(): (End | undefined)[] {
    const page = this.onPage ?? this.drawnOn;
    return [this.startComp, this.endComp].map((attachment) => (page ? endOf(attachment, page) : undefined));
  }

  /** An end whose shape is missing stays where that was, or where it was stored. Nothing when neither has anything to follow. */
  private get ends(): End[] {
    const attachments = [this.startComp, this.endComp];
    const joined = this.joinedEnds;
    const left = attachments.map(lastPlace);
    if (!joined.some(Boolean) && !left.some(Boolean) && !attachments.some(({ temp }) => temp)) return [];
    const places = attachments.map(
      ({ temp, x = 0, y = 0 }, index) => joined[index]?.point ?? (temp ? { x, y } : (left[index] ?? this.storedPoints.at(-index))),
    );
    return joined.map((end, index) => end ?? freeEnd(places[index] as Point, places[1 - index] as Point));
  }

  /** What is on the page tells itself where it lies. */
  private withoutPresent(attachment: ConnectorAttachment): ConnectorAttachment {
    const page = this.onPage;
    if (!('left' in attachment) || !page || (attachment.left && !shapeOf(attachment, page))) return attachment;
    const { left: _, ...rest } = attachment;
    return rest;
  }

  /** The points as they were last stored, for a connector whose shapes are missing. */
  private get storedPoints(): readonly Point[] {
    const { startX, startY, endX, endY } = this.ecoordinates;
    return this.wayPointsJSON.length > 1
      ? this.wayPointsJSON
      : [
          { x: startX, y: startY },
          { x: endX, y: endY },
        ];
  }
}

const valuesOf = ({ point, axis, way, box }: End) => [point.x, point.y, axis, way, box.x, box.y, box.width, box.height];
