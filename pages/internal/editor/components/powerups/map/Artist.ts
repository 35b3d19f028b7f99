import type { LngLat } from '../../../../../../contract/maps.ts';
import type { Point } from '../../../../common/utils/geometry.ts';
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
  /** Where its points are seen, by their text. */
  readonly places: ReadonlyMap<string, Point | undefined>;
  readonly attribution: string;
}

/** The browser keeps only some live maps in a window. One that nobody sees draws for all that are at rest, one after another. */
let artist: MapLibre | undefined;
let work: Promise<unknown> = Promise.resolve();

/** Rejects where there is no world to draw. A view that nobody waits for any more is left out. */
export function drawMap(view: MapView, signal: AbortSignal): Promise<MapPicture> {
  const picture = work.then(() => {
    signal.throwIfAborted();
    return draw(view);
  });
  work = picture.catch(() => {});
  return picture;
}

async function draw(view: MapView): Promise<MapPicture> {
  const source = await mapSource();
  const { width, height, scale, points, frame } = view;
  artist ??= createMap(hiddenRoom(), view, source, { interactive: false });
  const map = artist;
  Object.assign(map.getContainer().style, { width: `${width}px`, height: `${height}px` });
  map.setPixelRatio(scale);
  map.resize();
  dress(map, view, source);
  aim(map, frame);
  await new Promise<void>((resolve) => {
    map.once('idle', () => resolve());
    map.triggerRepaint();
  });
  map.redraw();
  const drawn = map.getCanvas();
  const canvas = Object.assign(document.createElement('canvas'), { width: drawn.width, height: drawn.height });
  canvas.getContext('2d')?.drawImage(drawn, 0, 0);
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
