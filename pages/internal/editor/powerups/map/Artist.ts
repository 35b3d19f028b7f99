import type { Point } from '#common/utils/geometry.ts';
import type { LngLat } from '#contract/maps.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { aim, createMap, dress, type MapLibre, type MapLook, placeOn } from './engine.ts';
import type { MapFrame } from './frames.ts';
import { mapSource } from './service.ts';

export interface MapView extends MapLook {
  readonly frame: MapFrame;
  readonly width: number;
  readonly height: number;
  /** Pixels of the picture for one of the component. */
  readonly scale: number;
  readonly points: readonly LngLat[];
}

export interface MapPicture {
  readonly canvas: HTMLCanvasElement;
  /** The position of each point in the picture, by its text. */
  readonly places: ReadonlyMap<string, Point | undefined>;
  readonly attribution: string;
}

/** The browser keeps only some live maps in a window. One that nobody sees draws for all that are at rest, one after another. */
let artist: MapLibre | undefined;
/** In milliseconds, for one picture. */
const patience = 40_000;
const inTurn = taskQueue();

/** Draws a map as a picture. Rejects where there is no world to draw; a view that nobody waits for any more is left out. */
export function drawMap(view: MapView, signal: AbortSignal): Promise<MapPicture> {
  return inTurn(() => {
    signal.throwIfAborted();
    return draw(view);
  });
}

async function draw(view: MapView): Promise<MapPicture> {
  const source = await mapSource();
  const { width, height, scale, points, frame } = view;
  artist ??= createMap(hiddenRoom(), view, source, { interactive: false });
  const map = artist;
  const room = map.getContainer();
  const { style } = room;
  const isResized = !room.isConnected || style.width !== `${width}px` || style.height !== `${height}px`;
  Object.assign(style, { width: `${width}px`, height: `${height}px` });
  // Outside the page it has no size, and all that it draws would lie elsewhere.
  if (!room.isConnected) document.body.append(room);
  if (map.getPixelRatio() !== scale) map.setPixelRatio(scale);
  else if (isResized) map.resize();
  dress(map, view, source);
  aim(map, frame);
  const canvas = document.createElement('canvas');
  await new Promise<void>((resolve, reject) => {
    // A browser may take the graphics away from a page; the next picture then begins anew.
    const limit = setTimeout(() => {
      artist = undefined;
      map.remove();
      map.getContainer().remove();
      reject(new Error('The map could not be drawn.'));
    }, patience);
    // What is drawn can only be read until the browser shows it.
    map.once('idle', () => {
      clearTimeout(limit);
      const drawn = map.getCanvas();
      Object.assign(canvas, { width: drawn.width, height: drawn.height });
      canvas.getContext('2d')?.drawImage(drawn, 0, 0);
      resolve();
    });
    map.triggerRepaint();
  });
  const places = new Map(points.map((point) => [String(point), placeOn(map, point)]));
  return { canvas, places, attribution: source.attribution };
}

function hiddenRoom(): HTMLElement {
  const room = document.createElement('div');
  room.className = 'map-artist';
  room.inert = true;
  document.body.append(room);
  return room;
}
