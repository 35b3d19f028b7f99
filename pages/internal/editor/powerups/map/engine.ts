import 'maplibre-gl/dist/maplibre-gl.css';
import { layers, namedFlavor } from '@protomaps/basemaps';
import {
  addProtocol,
  type GeoJSONSource,
  type LayerSpecification,
  Map as MapLibre,
  type MapOptions,
  type StyleSpecification,
  setWorkerUrl,
} from 'maplibre-gl';
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';
import type { Point } from '#common/utils/geometry.ts';
import type { LngLat, MapSource, RegionFeature } from '#contract/maps.ts';
import { defaultFill } from '#contract/powerups/region-colors.ts';
import type { MapFrame } from './frames.ts';
import { loadTile } from './service.ts';
import { isDarkMap } from './styles.ts';

// The one file that knows the library. It loads with the first map.

export type { MapLibre };

setWorkerUrl(workerUrl);
addProtocol('quazel-world', async ({ url }, { signal }) => ({ data: await loadTile(url.replace(/^quazel-world:\/\//, ''), signal) }));

/** How a map looks, whatever part of the world it shows. */
export interface MapLook {
  readonly mapStyle: string;
  readonly mapType: string;
  readonly showLabels: boolean;
  /** Outlines that are filled, each in the colour under its plain name. */
  readonly regions?: readonly RegionFeature[];
  readonly colors?: Readonly<Record<string, string>>;
  readonly regionOpacity?: number;
  readonly drawing?: MapDrawing | undefined;
}

/** What a kind draws on the map by layers of its own. They are compared as objects, and so is each of the sources. */
export interface MapDrawing {
  readonly sources: Readonly<Record<string, GeoJSON.FeatureCollection>>;
  readonly layers: readonly LayerSpecification[];
  /** The layers whose features take a press, each known by its `_name`. */
  readonly pressed: readonly string[];
  /** The picture that a layer names. */
  readonly drawImage: (name: string) => ImageData | undefined;
}

export const createMap = (container: HTMLElement, look: MapLook, source: MapSource, options: Partial<MapOptions>): MapLibre => {
  const map = new MapLibre({
    container,
    style: styleOf(look, source),
    attributionControl: false,
    fadeDuration: 0,
    trackResize: false,
    minZoom: -2,
    maxZoom: 15,
    maxPitch: 60,
    center: [0, 20],
    zoom: 1,
    ...options,
  });
  shown.set(map, look);
  map.setMissingStyleImageResolver(async (name) => {
    const image = shown.get(map)?.drawing?.drawImage(name);
    if (image && !map.hasImage(name)) map.addImage(name, image, { pixelRatio: 2 });
  });
  return map;
};

const shown = new WeakMap<MapLibre, MapLook>();

/** Lets a map look otherwise; what stays is not loaded again. */
export function dress(map: MapLibre, look: MapLook, source: MapSource): void {
  const before = shown.get(map);
  shown.set(map, look);
  const isOther = !before || before.mapStyle !== look.mapStyle || before.showLabels !== look.showLabels;
  if (isOther || before.drawing?.layers !== look.drawing?.layers) {
    map.setStyle(styleOf(look, source));
    return;
  }
  if (before.mapType !== look.mapType) map.setProjection(projectionOf(look));
  if (before.regions !== look.regions) map.getSource<GeoJSONSource>('regions')?.setData(regionData(look));
  for (const [name, data] of Object.entries(look.drawing?.sources ?? {}))
    if (before.drawing?.sources[name] !== data) map.getSource<GeoJSONSource>(name)?.setData(data);
  if (JSON.stringify(before.colors) !== JSON.stringify(look.colors)) map.setPaintProperty('regions', 'fill-color', fillOf(look));
}

const projectionOf = ({ mapType }: MapLook) => ({ type: mapType === 'globe' ? 'globe' : 'mercator' });
const regionData = ({ regions = [] }: MapLook) =>
  ({ type: 'FeatureCollection', features: regions }) as unknown as GeoJSON.FeatureCollection;

/** Fills regions by their names, so that another colour leaves the outlines alone. */
function fillOf({ colors = {} }: MapLook): string {
  const pairs = Object.entries(colors).flat();
  return (pairs.length > 0 ? ['match', ['get', '_name'], ...pairs, defaultFill] : defaultFill) as string;
}

function styleOf(look: MapLook, { maxzoom }: MapSource): StyleSpecification {
  const flavor = namedFlavor(look.mapStyle);
  const base = layers('protomaps', flavor, look.showLabels ? { lang: 'en' } : {}).map((layer) => {
    // Our tiles have land, and the sea is what lies beneath.
    if (layer.type === 'background') return { ...layer, paint: { 'background-color': flavor.water } };
    const { 'icon-image': _icon, ...layout } = (layer.layout ?? {}) as Record<string, unknown>;
    return { ...layer, layout };
  }) as StyleSpecification['layers'];
  const firstName = base.findIndex(({ type }) => type === 'symbol');
  const [color, opacity] = isDarkMap(look.mapStyle) ? ['#ffffff', 0.7] : ['#5b6472', 0.85];
  base.splice(
    firstName < 0 ? base.length : firstName,
    0,
    { id: 'regions', source: 'regions', type: 'fill', paint: { 'fill-color': fillOf(look), 'fill-opacity': look.regionOpacity ?? 0.72 } },
    { id: 'region-borders', source: 'regions', type: 'line', paint: { 'line-color': color, 'line-opacity': opacity, 'line-width': 0.7 } },
  );
  const drawn = Object.entries(look.drawing?.sources ?? {}).map(([name, data]) => [name, { type: 'geojson', data }]);
  return {
    version: 8,
    projection: projectionOf(look),
    sources: {
      protomaps: { type: 'vector', tiles: ['quazel-world://{z}/{x}/{y}'], maxzoom },
      regions: { type: 'geojson', data: regionData(look), tolerance: 0.5 },
      ...Object.fromEntries(drawn),
    },
    layers: [...base, ...(look.drawing?.layers ?? [])],
  } as StyleSpecification;
}

/** Shows the frame, upright. */
export function aim(map: MapLibre, { bounds, padding, maxZoom }: MapFrame, duration = 0): void {
  const { clientWidth, clientHeight } = map.getContainer();
  const most = Math.min(padding, clientWidth / 4, clientHeight / 4);
  const [west, south, east, north] = bounds;
  const camera = map.cameraForBounds([west, south, east, north], { padding: most, maxZoom }) ?? { center: [0, 20], zoom: 0 };
  const upright = { ...camera, pitch: 0, bearing: 0 };
  if (duration > 0) map.easeTo({ ...upright, duration, essential: true });
  else map.jumpTo(upright);
}

/** The position of a place in the picture; nothing for one behind the globe. */
export function placeOn(map: MapLibre, [east, latitude]: LngLat): Point | undefined {
  // A flat map shows the world several times: the one in the middle counts.
  const longitude = east + Math.round((map.getCenter().lng - east) / 360) * 360;
  const point = map.project([longitude, latitude]);
  const back = map.unproject(point);
  const turn = Math.abs(((((back.lng - longitude) % 360) + 540) % 360) - 180);
  const isFront = Math.abs(back.lat - latitude) < 1 && (turn < 1 || Math.abs(latitude) > 85);
  return isFront || map.getProjection()?.type !== 'globe' ? { x: point.x, y: point.y } : undefined;
}
