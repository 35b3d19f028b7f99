import type { Point } from '#common/utils/geometry.ts';
import { distance } from '#common/utils/points.ts';
import { announce } from '#common/widgets/announce.ts';
import type { LngLat } from '#contract/maps.ts';
import {
  distanceKm,
  firstColor,
  type NewShape,
  type ShapeLineStyle,
  type ShapeType,
  simplifyLine,
} from '#contract/powerups/strategy-shapes.ts';
import { type Gesture, runGesture } from '#stage/run-gesture.ts';
import type { LiveMap } from '../LiveMap.ts';
import { aimByKeys } from './aiming.ts';
import { openShapeByKey } from './by-keys.ts';
import { areaLayer, hitLayer, type PencilDraft } from './layers.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';

export type PencilTool = 'pan' | 'freehand' | 'zone' | 'circle' | 'arrow' | 'marker' | 'text';

/** The tools that draw by a drag; with the others it moves the map. */
const dragged: readonly PencilTool[] = ['freehand', 'circle', 'arrow'];
/** The tools that draw by clicks, until a double click. */
const clicked: readonly PencilTool[] = ['zone', 'arrow'];
/** The tools that draw from point to point by keys. */
const aimed: readonly PencilTool[] = [...clicked, 'freehand'];

/** In pixels of the map. */
const tolerance = 1.5;
/** How near to its beginning a stroke has to end to be closed, in pixels, if it is longer than that by far. */
const reach = 16;
const smallestRadius = 0.2;

/** The tools of a strategy map, and what is being drawn with them. Each shape needs its tool to be taken again. */
export class Pencil {
  tool: PencilTool = 'pan';
  drawColor: string = firstColor;
  drawDash: ShapeLineStyle = 'solid';
  drawWidth = 3;
  private points: LngLat[] = [];
  private pointer: LngLat | undefined;
  private radius: number | undefined;
  /** Lasts as long as something is being drawn. */
  private drafting: AbortController | undefined;
  /** The pointer has moved since it went down: the click that may follow means nothing. */
  isDragged = false;
  /** The place that whoever draws by keys has come to. */
  aim: LngLat | undefined;
  private aiming: AbortController | undefined;

  constructor(private readonly map: QZ_StrategyMap_ID) {}

  get isDrafting(): boolean {
    return this.drafting !== undefined;
  }

  get draft(): PencilDraft | undefined {
    if (!this.isDrafting) return undefined;
    const points = this.pointer ? [...this.points, this.pointer] : this.points;
    const radius = this.radius === undefined ? {} : { radius: this.radius };
    return { points, color: this.drawColor, isRing: this.tool === 'zone' && points.length > 2, ...radius };
  }

  setTool(tool: PencilTool): void {
    this.cancelDraft();
    this.endAiming();
    this.tool = this.map.isReadonly ? 'pan' : tool;
    if (this.tool !== 'pan') this.map.closeShapePopup();
  }

  /** The tool stays selected. */
  cancelDraft(): void {
    this.drafting?.abort();
    this.drafting = undefined;
    this.points = [];
    this.pointer = undefined;
    this.radius = undefined;
    this.map.redraw();
  }

  /** Draws a zone or a line by keys. Answers whether the tool is for one. */
  aimByKeys(live: LiveMap): boolean {
    if (!aimed.includes(this.tool)) return false;
    this.aiming = new AbortController();
    const moved = (at: LngLat) => {
      this.aim = at;
      if (this.isDrafting) this.pointer = at;
      this.map.redraw();
    };
    aimByKeys(live, { signal: this.aiming.signal, moved, set: () => this.addAim() });
    announce('Arrow keys move the cross, Space sets a point, and Enter ends the shape');
    return true;
  }

  /** The place of the cross, unless it has not moved since. */
  private addAim(): void {
    if (this.aim && this.points.at(-1) !== this.aim) this.addPoint(this.aim);
  }

  private endAiming(): void {
    this.aiming?.abort();
    this.aiming = undefined;
    this.aim = undefined;
  }

  /** The pointer goes down on the map. */
  press(live: LiveMap, event: PointerEvent): void {
    this.isDragged = false;
    this.endAiming();
    const { map, tool } = this;
    const held = tool === 'pan' && !map.isReadonly ? (live.nameAt(live.pointAt(event), [hitLayer]) ?? this.areaAt(live, event)) : undefined;
    live.allow({ panning: !held && !dragged.includes(tool), doubleClick: !clicked.includes(tool) });
    if (held) this.drag(held, event, (pointer) => live.placeAt(pointer));
    else if (dragged.includes(tool)) runGesture(event, map.editor.lifetime, () => this.startStroke(live, event));
  }

  /** One that fills all that shows is the ground on which the map is moved. */
  private areaAt(live: LiveMap, event: PointerEvent): string | undefined {
    const area = live.nameAt(live.pointAt(event), [areaLayer]);
    const { left, top, right, bottom } = this.map.ground.getBoundingClientRect();
    const corners = [left + 1, right - 1].flatMap((clientX) => [top + 1, bottom - 1].map((clientY) => ({ clientX, clientY })));
    return area && corners.every((corner) => live.nameAt(live.pointAt(corner), [areaLayer]) === area) ? undefined : area;
  }

  /** A shape follows the pointer; its release is one step. */
  drag(id: string, press: PointerEvent, placeAt: (pointer: PointerEvent) => LngLat | undefined): void {
    const { map } = this;
    const from = placeAt(press);
    this.isDragged = false;
    if (!from || map.isReadonly) return;
    let by: LngLat = [0, 0];
    const start = (): Gesture => {
      this.isDragged = true;
      return {
        cursor: 'grabbing',
        move(event) {
          const [longitude, latitude] = placeAt(event) ?? from;
          by = [longitude - from[0], latitude - from[1]];
          map.preview('moveshape', { id, by });
        },
        end: () => void map.change('moveshape', { id, by }),
        cancel: () => map.endPreview(),
      };
    };
    runGesture(press, map.editor.lifetime, start);
  }

  private startStroke(live: LiveMap, press: PointerEvent): Gesture {
    this.isDragged = true;
    const { tool } = this;
    const [first, dots] = [live.placeAt(press), [live.pointAt(press)]];
    // What was begun by keys has corners.
    if (tool === 'freehand') this.cancelDraft();
    const isGoingOn = this.isDrafting;
    if (!isGoingOn) this.startDraft([first]);
    const move = (event: PointerEvent) => {
      this.pointer = tool === 'freehand' ? undefined : live.placeAt(event);
      if (tool === 'circle') this.radius = Math.max(smallestRadius, distanceKm(first, live.placeAt(event)));
      // A quick pointer passes several points between two frames.
      for (const each of tool === 'freehand' ? [...event.getCoalescedEvents().slice(0, -1), event] : []) {
        this.points.push(live.placeAt(each));
        dots.push(live.pointAt(each));
      }
      this.map.redraw();
    };
    const end = () => {
      const { points, pointer, radius } = this;
      if (tool === 'freehand') this.finishStroke(points, dots);
      else if (tool === 'circle') this.finish('circle', first, { radiusKm: rounded(radius ?? smallestRadius) });
      else if (pointer && isGoingOn) this.addPoint(pointer);
      else if (pointer) this.finish('arrow', [first, pointer]);
    };
    return { cursor: 'crosshair', move, end, cancel: () => this.cancelDraft() };
  }

  /** Ends a stroke by hand. It becomes an area when its end meets its beginning. */
  private finishStroke(points: readonly LngLat[], dots: readonly Point[]): void {
    const kept = simplifyLine(dots, tolerance);
    const length = dots.slice(1).reduce((sum, dot, index) => sum + distance(dots[index] as Point, dot), 0);
    const isClosed = kept.length > 3 && length > 4 * reach && distance(dots[0] as Point, dots.at(-1) as Point) < reach;
    const path = kept.map((index) => points[index] as LngLat);
    if (isClosed) this.finish('freehand-zone', path.slice(0, -1));
    else this.finish('freehand', path);
  }

  /** A click on the map, with any tool but the one that only looks. */
  click(live: LiveMap, at: LngLat, event: MouseEvent): void {
    const { tool, map } = this;
    if (tool === 'marker') this.finish('marker', at, { emoji: '📍' }, (id) => map.openShapePopup(id, at, true));
    else if (tool === 'text') map.startText(at);
    else if (tool === 'circle') this.finish('circle', at, { radiusKm: usualRadius(live, event) });
    else if (clicked.includes(tool) && event.detail > 1 && this.isDrafting) this.finishPath();
    else if (clicked.includes(tool)) this.addPoint(at);
  }

  private addPoint(at: LngLat): void {
    if (this.isDrafting) this.points.push(at);
    else this.startDraft([at]);
    this.map.redraw();
  }

  private startDraft(points: LngLat[]): void {
    this.points = points;
    this.drafting = new AbortController();
    const { signal } = this.drafting;
    this.map.ground.addEventListener('pointermove', (event) => this.follow(event), { signal });
    // Wherever the focus is.
    addEventListener('keydown', (event) => this.pressKey(event), { signal, capture: true });
  }

  private follow(event: PointerEvent): void {
    if (!clicked.includes(this.tool)) return;
    this.pointer = this.map.placeAt(event);
    this.map.redraw();
  }

  private pressKey(event: KeyboardEvent): void {
    const isEnd = event.key === 'Enter' && (this.aim !== undefined || clicked.includes(this.tool));
    if (event.key !== 'Escape' && !isEnd) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (isEnd) this.addAim();
    if (isEnd) this.finishPath();
    else this.cancelDraft();
  }

  /** One with too few points is dropped. */
  private finishPath(): void {
    const { tool, points, aim, map } = this;
    const goOnByKey = aim && ((id: string) => queueMicrotask(() => openShapeByKey(map, id, aim)));
    if (points.length < (tool === 'zone' ? 3 : 2)) this.setTool('pan');
    else this.finish(tool as 'zone' | 'arrow' | 'freehand', points, {}, goOnByKey);
  }

  private finish(
    type: ShapeType,
    coordinates: NewShape['coordinates'],
    fields: Partial<NewShape> = {},
    then?: (id: string) => unknown,
  ): void {
    const { drawColor: color, drawDash: dash, drawWidth: width } = this;
    const line = type === 'marker' ? {} : { dash, width };
    this.setTool('pan');
    this.map.addShape({ type, coordinates, color, ...line, ...fields }, then);
  }
}

const rounded = (radius: number) => Number(radius.toPrecision(3));

/** A circle that was only clicked is as large as suits what one sees. */
function usualRadius(live: LiveMap, { clientX, clientY }: MouseEvent): number {
  const beside = distanceKm(live.placeAt({ clientX, clientY }), live.placeAt({ clientX: clientX + 60, clientY }));
  return Math.max(smallestRadius, Number(beside.toPrecision(1)));
}
