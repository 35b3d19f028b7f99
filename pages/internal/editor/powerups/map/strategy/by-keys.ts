import { focusedElement } from '#common/utils/focus.ts';
import type { LngLat } from '#contract/maps.ts';
import type { PencilTool } from './Pencil.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';

/**
 * Whoever takes a tool by keys has a marker, a text or a circle in the middle of the map, and moves it from there. Arrows, zones and
 * freehand lines have a cross to be drawn with.
 */
export function takeTool(map: QZ_StrategyMap_ID, tool: PencilTool): void {
  const { pencil, live } = map;
  const isByKey = focusedElement()?.matches(':focus-visible') === true;
  pencil.setTool(tool);
  if (!isByKey || !live) return;
  // The button would take the blank.
  if (pencil.aimByKeys(live)) map.ground.focus({ preventScroll: true });
  if (!['marker', 'text', 'circle'].includes(tool)) return;
  const at = live.placeAt(live.middle);
  const newest = () => map.document?.shapes.at(-1)?.id ?? '';
  const before = newest();
  pencil.click(live, at, new MouseEvent('click', live.middle));
  // The other two have a field that takes the keys. The button gives the focus away once it is pressed.
  if (tool === 'circle' && newest() !== before) queueMicrotask(() => openShapeByKey(map, newest(), at));
}

/** The card has the keys, until it closes. */
export function openShapeByKey(map: QZ_StrategyMap_ID, id: string, at: LngLat): void {
  map.openShapePopup(id, at);
  map.redrawNow();
  map.ground.querySelector<HTMLElement>('.map-card button')?.focus({ preventScroll: true });
}

/** Whoever goes from shape to shape by keys sees each. */
export function bringIntoView(map: QZ_StrategyMap_ID, at: LngLat): void {
  const { room, live } = map;
  const { x, y } = live?.placeOf(at) ?? { x: -1, y: -1 };
  if (x < 0 || y < 0 || x > room.width || y > room.height) void map.resetZoom();
}

/** Moves a shape by so many pixels of the window, as one step. */
export function nudgeShape(map: QZ_StrategyMap_ID, id: string, [right, down]: readonly [number, number], pixels: number): void {
  const { live } = map;
  if (!live) return;
  const { clientX, clientY } = live.middle;
  const from = live.placeAt(live.middle);
  const to = live.placeAt({ clientX: clientX + right * pixels, clientY: clientY + down * pixels });
  map.change('moveshape', { id, by: [to[0] - from[0], to[1] - from[1]] });
}
