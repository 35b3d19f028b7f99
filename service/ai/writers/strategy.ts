import { type StrategyMapAnswer, strategyMap } from '#contract/ai/maps.ts';
import { readStrategyMap } from '#contract/powerups/strategy-map.ts';
import { radiusOf, type Shape, shapeColors, verticesOf } from '#contract/powerups/strategy-shapes.ts';
import { inOneLine } from '../parts.ts';
import { type Line, writer } from '../writer.ts';

type Planned = StrategyMapAnswer['shapes'][number];
type Named = Omit<Partial<Shape>, 'coordinates'>;

/** What comes by the names of its places is put there by the component. What a change does not touch stays where it is. */
export default writer({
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
  const places = [...new Set(given.map((place) => place.replace(/^(.+), \1$/, '$1')))];
  const shape = { type: kind, color: shapeColors[colour], ...(kind === 'circle' && radius !== null && { radiusKm: radius }) };
  if (kind === 'zone' || kind === 'arrow' || places.length === 1) return [{ ...shape, label, places }];
  return places.map((place) => ({ ...shape, label: kind === 'marker' ? place.replace(/,.*/, '') : label, places: [place] }));
}

/** As in "Circle | Harbour | Rotterdam, Netherlands | 60 km | red". */
function partsOf(shape: Shape) {
  return {
    type: shape.type.charAt(0).toUpperCase() + shape.type.slice(1),
    label: inOneLine(shape.label),
    places: (shape.places ?? []).map(inOneLine),
    // As exact as somebody has drawn it.
    radius: shape.type === 'circle' ? `${Number(radiusOf(shape).toFixed(2))} km` : '',
    colour: colourNames.find((name) => shapeColors[name] === shape.color) ?? '',
  };
}

function lineOf(shape: Shape): string {
  const { type, label, places, radius, colour } = partsOf(shape);
  return [type, label, ...places, ...[radius, colour].filter(Boolean)].join(' | ');
}

const colourNames = Object.keys(shapeColors) as (keyof typeof shapeColors)[];
const distance = /^(\d+(?:[.,]\d+)?) ?km$/;

/** Only what the line says otherwise is written. */
function changedShape({ text, of }: Line): object {
  const before = of as Shape | undefined;
  if (before && lineOf(before) === text) return before;
  const told = before && partsOf(before);
  const parts = text.split('|').map((part) => part.trim());
  const named = strategyMap.shape.shapes.element.shape.kind.safeParse(parts[0]?.toLowerCase());
  const type = before?.type ?? named.data ?? 'marker';
  const [label = '', ...rest] = named.success || parts[0] === told?.type ? parts.slice(1) : parts;
  const radius = rest.find((part) => distance.test(part));
  const colour = colourNames.find((name) => rest.includes(name));
  const places = rest.filter((part) => part && part !== colour && part !== radius);
  const fields = {
    ...before,
    type,
    ...(label !== told?.label && { label }),
    ...(radius && type === 'circle' && radius !== told?.radius && { radiusKm: Number(distance.exec(radius)?.[1]?.replace(',', '.')) }),
    ...(colour && colour !== told?.colour && { color: shapeColors[colour] }),
  };
  // Only other places lead elsewhere.
  const isSame = before && verticesOf(before).length > 0 && (places.length === 0 || String(places) === String(told?.places));
  return isSame ? fields : { ...fields, places: places.length > 0 ? places : [label], coordinates: undefined };
}
