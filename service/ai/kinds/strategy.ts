/*
 * Plans shapes on a map by the names of places, and lets a present map be changed as lines of
 * text. Each line carries the shape it came from, so that `changedShape` can tell what was edited
 * and keep the rest.
 */
import { type StrategyMapAnswer, strategyMap } from '../../../contract/ai/maps.ts';
import { readStrategyMap } from '../../../contract/powerups/strategy-map.ts';
import { radiusOf, type Shape, shapeColors, verticesOf } from '../../../contract/powerups/strategy-shapes.ts';
import { kind, type Line } from '../kind.ts';

type Planned = StrategyMapAnswer['shapes'][number];
type Named = Omit<Partial<Shape>, 'coordinates'>;

/** What comes by the names of its places is put there by the component. What a change does not touch stays where it is. */
export default kind({
  asked: ['QZ_StrategyMap_ID'],
  answers: strategyMap,
  reply: ({ title, shapes }) => answerOf(title, shapes.flatMap(shapesFor)),
  changes: {
    as: 'lines',
    read(present) {
      const { title, shapes } = readStrategyMap(structuredClone(present));
      return { title, lines: shapes.map((shape) => ({ text: lineOf(shape), of: shape })) };
    },
    write: ({ title, lines }) => answerOf(title, lines.map(changedShape)),
  },
});

const answerOf = (title: string, shapes: readonly object[]) => ({ generatedstrategymap: JSON.stringify({ title, shapes }) });

/** What stands in one place is there once for each. */
function shapesFor({ kind, label, places: given, radius, colour }: Planned): Named[] {
  // "Singapore, Singapore" becomes "Singapore" first, so that the set also catches it beside a
  // plain "Singapore".
  const places = [...new Set(given.map((place) => place.replace(/^(.+), \1$/, '$1')))];
  const shape = { type: kind, color: shapeColors[colour], ...(kind === 'circle' && radius !== null && { radiusKm: radius }) };
  // Zones and arrows need all their places in one shape. For the other kinds, each of several
  // places gets a shape of its own.
  if (kind === 'zone' || kind === 'arrow' || places.length === 1) return [{ ...shape, label, places }];
  return places.map((place) => ({ ...shape, label: kind === 'marker' ? place.replace(/,.*/, '') : label, places: [place] }));
}

/** As in "Circle | Harbour | Rotterdam, Netherlands | 60 km". */
function lineOf(shape: Shape): string {
  const radius = shape.type === 'circle' ? [`${Math.round(radiusOf(shape))} km`] : [];
  const name = shape.type.charAt(0).toUpperCase() + shape.type.slice(1);
  return [name, shape.label ?? '', ...(shape.places ?? []), ...radius].map((text) => String(text).replaceAll(/[|\s]+/g, ' ')).join(' | ');
}

function changedShape({ text, of }: Line): object {
  const before = of as Shape | undefined;
  // The line shows a rounded radius, so an untouched shape is returned as it was and not built
  // from its text: 59.6 km would otherwise become 60.
  if (before && lineOf(before) === text) return before;
  const parts = text.split('|').map((part) => part.trim());
  const named = strategyMap.shape.shapes.element.shape.kind.safeParse(parts[0]?.toLowerCase());
  const type = before?.type ?? named.data ?? 'marker';
  // A known shape keeps its type, whatever the first part says. In a new line that part is the
  // label unless it names a kind: "Harbour | Rotterdam" gives a marker labelled Harbour.
  const [label = '', ...rest] = named.success || before ? parts.slice(1) : parts;
  // Without a last part like "60 km" this is NaN, which counts as no radius below.
  const radius = Number(/^([\d.]+) ?km$/.exec(rest.at(-1) ?? '')?.[1]);
  const places = (radius ? rest.slice(0, -1) : rest).filter(Boolean);
  const fields = { ...before, type, label, ...(radius && type === 'circle' && { radiusKm: radius }) };
  // Only other places lead elsewhere.
  const isSame = before && verticesOf(before).length > 0 && (places.length === 0 || String(places) === String(before.places));
  // Without places the label serves as one. JSON leaves out undefined coordinates, so the old
  // position does not outlive a change of place.
  return isSame ? fields : { ...fields, places: places.length > 0 ? places : [label], coordinates: undefined };
}
