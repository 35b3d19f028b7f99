/*
 * Turns shapes into the GeoJSON sources and MapLibre layers that draw them. `drawingOf` picks the
 * layers for a light or dark map, has the collections built, and keeps the result for that array
 * of shapes. Each feature carries its colour, width and dash as properties, which the layer
 * expressions read, so one set of layers serves differently styled shapes. A draft goes into a
 * source of its own, which leaves the finished shapes alone while someone draws.
 */
import type { LayerSpecification } from 'maplibre-gl';
import type { LngLat } from '#contract/maps.ts';
import {
  circlePolygon,
  endBearing,
  firstColor,
  isArea,
  isPoint,
  type MapShape,
  shapeAnchor,
  shapeOutline,
  verticesOf,
} from '#contract/powerups/strategy-shapes.ts';
import type { MapDrawing } from '../engine.ts';
import { isDarkMap } from '../styles.ts';

type Features = GeoJSON.FeatureCollection;
type Properties = Readonly<Record<string, string | number | null>>;

const source = 'shapes';

/** What is being drawn, and is no shape yet. */
export interface PencilDraft {
  readonly points: readonly LngLat[];
  readonly color: string;
  /**
   * Closes the points to an area once there are three. Until then they show as a line.
   */
  readonly isRing?: boolean;
  /** The radius of a circle around the first point. */
  readonly radius?: number;
}

/** The shapes as the map draws them. Markers and texts lie over it. */
export function buildShapeFC(shapes: readonly MapShape[]): Readonly<Record<'lines' | 'heads' | 'labels', Features>> {
  // Circles are let in by name, whatever `isPoint` says of them.
  const drawn = shapes.filter((shape) => shape.type === 'circle' || !isPoint(shape));
  const arrows = drawn.filter(({ type }) => type === 'arrow');
  // A head sits on the last vertex and needs a second one to have a bearing. `lift` is 1 for
  // labels on lines, which the label layer raises, and 0 for those within areas.
  return {
    lines: featuresOf(drawn, (shape) => (isArea(shape) ? area(shapeOutline(shape)) : line(verticesOf(shape)))),
    heads: featuresOf(
      arrows.filter((arrow) => verticesOf(arrow).length > 1),
      (arrow) => point(verticesOf(arrow).at(-1)),
      (arrow) => ({ image: arrowheadName(strategyShapeColor(arrow)), bearing: endBearing(verticesOf(arrow)) }),
    ),
    labels: featuresOf(
      drawn.filter(({ label }) => label),
      (shape) => point(shapeAnchor(shape)),
      (shape) => ({ label: String(shape.label), lift: isArea(shape) ? 0 : 1 }),
    ),
  };
}

function featuresOf(
  shapes: readonly MapShape[],
  geometryOf: (shape: MapShape) => GeoJSON.Geometry | undefined,
  more?: (shape: MapShape) => Properties,
): Features {
  const features = shapes.flatMap((shape): GeoJSON.Feature[] => {
    const geometry = geometryOf(shape);
    // These names are read by the `get` expressions in `layersOn`, so a rename has to happen in
    // both places.
    const properties = {
      _name: shape.id,
      color: strategyShapeColor(shape),
      width: strategyShapeWidth(shape),
      dash: String(shape.dash ?? 'solid'),
      ...more?.(shape),
    };
    // A shape without a geometry yields no feature at all, not one with a null geometry.
    return geometry ? [{ type: 'Feature', geometry, properties }] : [];
  });
  return { type: 'FeatureCollection', features };
}

export const strategyShapeColor = ({ color }: Pick<MapShape, 'color'>): string => String(color || firstColor);
/**
 * Missing, zero or unreadable widths all become 3.
 */
export const strategyShapeWidth = ({ width }: Pick<MapShape, 'width'>): number => Number(width) || 3;

const plain = (points: readonly LngLat[]) => points.map(([longitude, latitude]) => [longitude, latitude]);
const point = (at: LngLat | null | undefined): GeoJSON.Geometry | undefined =>
  at ? { type: 'Point', coordinates: [at[0], at[1]] } : undefined;
/**
 * A LineString needs two positions, so a single point gives nothing.
 */
const line = (points: readonly LngLat[]): GeoJSON.Geometry | undefined =>
  points.length > 1 ? { type: 'LineString', coordinates: plain(points) } : undefined;
/**
 * GeoJSON wants a ring to end where it starts: three points become four positions. Two points fall
 * back to a line.
 */
const area = (ring: readonly LngLat[]): GeoJSON.Geometry | undefined =>
  ring.length > 2 ? { type: 'Polygon', coordinates: [plain([...ring, ring[0] as LngLat])] } : line(ring);

function draftFeatures({ points, color, isRing = false, radius }: PencilDraft): Features {
  const [first] = points;
  // Tested against undefined, so a radius of 0 still counts as a circle. Without a first point
  // there is no centre, and the draft stays empty.
  const ring = radius === undefined || !first ? points : circlePolygon(first, radius);
  const geometry = isRing || radius !== undefined ? area(ring) : line(ring);
  return { type: 'FeatureCollection', features: geometry ? [{ type: 'Feature', geometry, properties: { color } }] : [] };
}

const none: Features = { type: 'FeatureCollection', features: [] };
/**
 * Keyed by the identity of the array. Shapes changed in place would keep their old drawing, so a
 * change has to come as a new array.
 */
const built = new WeakMap<readonly MapShape[], MapDrawing>();

/**
 * The drawing of these shapes. It is the same object for the same shapes, unless something is being drawn: what has not changed is not
 * drawn again.
 */
export function drawingOf(shapes: readonly MapShape[], mapStyle: string, draft?: PencilDraft): MapDrawing {
  const layers = isDarkMap(mapStyle) ? onDark : onLight;
  let drawing = built.get(shapes);
  // The two layer lists are built once, so comparing them by identity tells whether the cached
  // drawing suits the map style. One drawing is kept for each array, and a switch between light
  // and dark replaces it.
  if (drawing?.layers !== layers) {
    const { lines, heads, labels } = buildShapeFC(shapes);
    const sources = { [source]: lines, [`${source}-heads`]: heads, [`${source}-labels`]: labels, draft: none };
    drawing = { sources, layers, pressed: [hitLayer, areaLayer], drawImage: arrowheadImage };
    built.set(shapes, drawing);
  }
  // Copies only the outer objects: the other sources stay identical, and the cached drawing keeps
  // its empty draft.
  return draft ? { ...drawing, sources: { ...drawing.sources, draft: draftFeatures(draft) } } : drawing;
}

/** The layer that takes a press on a line. It is wider than the lines, so that these are easily met. */
export const hitLayer = 'shape-hits';
export const areaLayer = 'shape-areas';

/**
 * Runs while the module loads and reads `source`, `hitLayer` and `areaLayer`, so it must stay
 * below them.
 */
const [onLight, onDark] = [layersOn('#1f2925', '#ffffff'), layersOn('#ffffff', '#1f2925')];

function layersOn(text: string, halo: string): LayerSpecification[] {
  // Falls back to `firstColor` where the text of a shape is no colour.
  const color = ['to-color', ['get', 'color'], firstColor];
  const round = { 'line-cap': 'round', 'line-join': 'round' };
  const stroke = { 'line-color': color, 'line-width': ['get', 'width'] };
  // Any dash other than dashed or dotted is drawn solid.
  const isSolid = ['!', ['in', ['get', 'dash'], ['literal', ['dashed', 'dotted']]]];
  // Counted in line widths. At width 3, dotted means dashes of no length 6 pixels apart, which the
  // round caps turn into dots.
  const dashes = ['match', ['get', 'dash'], 'dotted', ['literal', [0, 2]], ['literal', [3, 2]]];
  // The head grows with its line: at width 3 its size is 0.35 + 0.13 × 3 = 0.74. The top anchor
  // puts the tip at the end of the line, and the offset, scaled alike, pushes it about 4.4 pixels
  // further along the bearing.
  const head = {
    'icon-image': ['get', 'image'],
    'icon-rotate': ['get', 'bearing'],
    'icon-rotation-alignment': 'map',
    'icon-pitch-alignment': 'map',
    'icon-size': ['+', 0.35, ['*', 0.13, ['get', 'width']]],
    'icon-anchor': 'top',
    'icon-offset': [0, -6],
    'icon-allow-overlap': true,
    'icon-ignore-placement': true,
  };
  // The offset is in ems, so a lift of 1 raises the label by 13 pixels.
  const label = {
    'text-field': ['get', 'label'],
    'text-font': ['Noto Sans Medium'],
    'text-size': 13,
    'text-max-width': 12,
    'text-offset': ['case', ['==', ['get', 'lift'], 1], ['literal', [0, -1]], ['literal', [0, 0]]],
    'text-allow-overlap': true,
  };
  const isPolygon = ['==', ['geometry-type'], 'Polygon'];
  // Later layers lie over earlier ones: areas at the bottom, labels above even the draft. The hit
  // layer adds 12 to the width, so a line of 3 can be pressed over 15 pixels.
  return [
    { id: areaLayer, source, type: 'fill', filter: isPolygon, paint: { 'fill-color': color, 'fill-opacity': 0.16 } },
    { id: 'shape-lines', source, type: 'line', filter: isSolid, layout: round, paint: stroke },
    { id: 'shape-dashes', source, type: 'line', filter: ['!', isSolid], layout: round, paint: { ...stroke, 'line-dasharray': dashes } },
    { id: hitLayer, source, type: 'line', layout: round, paint: { 'line-width': ['+', 12, ['get', 'width']], 'line-opacity': 0 } },
    { id: 'shape-heads', source: `${source}-heads`, type: 'symbol', layout: head },
    { id: 'draft-area', source: 'draft', type: 'fill', filter: isPolygon, paint: { 'fill-color': color, 'fill-opacity': 0.12 } },
    {
      id: 'draft-line',
      source: 'draft',
      type: 'line',
      layout: round,
      paint: { 'line-color': color, 'line-width': 2.5, 'line-dasharray': [2, 1.6], 'line-opacity': 0.9 },
    },
    {
      id: 'shape-labels',
      source: `${source}-labels`,
      type: 'symbol',
      layout: label,
      paint: { 'text-color': text, 'text-halo-color': halo, 'text-halo-width': 1.6 },
    },
  ] as LayerSpecification[];
}

// Arrowheads

const arrowhead = 'qz-arrowhead-';
/**
 * The name carries the colour, and `arrowheadImage` reads it back: '#e11' ends as 'e11'.
 */
const arrowheadName = (color: string) => arrowhead + color.replace('#', '');

/** The head of an arrow in the colour of its name: 26 by 26 pixels, pointing north. It is drawn twice as large, for sharp screens. */
function arrowheadImage(name: string): ImageData | undefined {
  const context = new OffscreenCanvas(52, 52).getContext('2d');
  if (!name.startsWith(arrowhead) || !context) return undefined;
  // The hash is gone from the name, so both spellings are tried: 'e11' only works as '#e11', while
  // 'red' only works as it is.
  const color = name.slice(arrowhead.length);
  // What is no colour leaves the one before.
  for (const each of [firstColor, color, `#${color}`]) context.fillStyle = each;
  context.scale(2, 2);
  context.fill(new Path2D('M13 1L23 23L13 16.12L3 23Z'));
  return context.getImageData(0, 0, 52, 52);
}
