import { followPull } from '../base/pulling.ts';
import type { QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

/** Bends an arrow by one of the two points that it is drawn towards, from the `pointerdown` on that point. */
export function bendArrow(map: QZ_MindMap_ID, press: PointerEvent, id: string, end: 0 | 1): void {
  press.stopPropagation();
  const name = end === 0 ? 'delta1' : 'delta2';
  const first = map.document?.arrows.find((arrow) => arrow.id === id)?.[name];
  if (!first) return;
  let arrow = {};
  const start = () => ({
    cursor: 'move',
    move(way: { x: number; y: number }) {
      arrow = { [name]: { x: Math.round(first.x + way.x), y: Math.round(first.y + way.y) } };
      map.preview('updatearrow', { id, arrow });
    },
    end(isKept: boolean) {
      if (isKept) map.change('updatearrow', { id, arrow });
      else map.endPreview();
    },
  });
  followPull(map, press, start);
}
