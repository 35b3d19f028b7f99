import { type StrategyMapAnswer, strategyMap } from '#contract/ai/maps.ts';
import { readStrategyMap } from '#contract/powerups/strategy-map.ts';
import { firstColor, lineStyles, type MapShape, radiusInKm } from '#contract/powerups/strategy-shapes.ts';
import { WrongForm } from '../lines/lines.ts';
import { colourPart, textPart, wordingOf } from '../lines/parts.ts';
import { isEmoji } from '../pictures/emoji-for.ts';
import { type ContentLine, filledIn, writer } from '../writer.ts';

type Planned = StrategyMapAnswer['shapes'][number];
type Named = { -readonly [Field in keyof MapShape]?: MapShape[Field] };

const kinds = ['marker', 'circle', 'zone', 'arrow', 'text'] as const;

/** What comes by the names of its places is put there by the component. What a change does not touch stays where it is. */
export default writer({
  asked: ['QZ_StrategyMap_ID'],
  answers: strategyMap,
  reply: ({ title, shapes }) => answerOf(title, shapes.map(shapeFor)),
  changes: {
    as: 'lines',
    read(present) {
      const { title, shapes } = readStrategyMap(structuredClone(present));
      return { title, lines: shapes.map((shape) => ({ text: wording.say(shape), name: shape.label ?? undefined, of: shape })) };
    },
    hint: () =>
      `A new line begins with what it is, "${kinds.join('", "')}", and its label, as in "arrow | Way home | places: Oslo, Norway; Rome, Italy". "places: …" also puts elsewhere what is there. Behind these can stand "radius: 60 km", "colour: #…", an emoji for a marker, and ${lineStyles.join(', ')}.`,
    write: ({ title, lines }) => answerOf(title, lines.map(changedShape)),
  },
});

const answerOf = (title: string, shapes: readonly object[]) => ({ generatedstrategymap: JSON.stringify({ title, shapes }) });

const shapeFor = ({ kind, label, places, radius, colour = firstColor, line, emoji }: Planned): Named => ({
  ...{ type: kind, label, places, color: colour },
  ...filledIn({ radiusKm: radius, dash: line, emoji }),
});

/** The form of a line, as in "circle | Harbour | places: Rotterdam, Netherlands | radius: 60 km | colour: #e5484d". */
const wording = wordingOf<Named>([
  { say: ({ type }) => type, hear: () => {} },
  textPart('label'),
  {
    name: 'places',
    say: ({ places }) => (places ?? []).join('; '),
    hear(shape, text) {
      if (text) Object.assign(shape, { places: text.split(/(?<!\s)\s*;\s*/), coordinates: undefined });
    },
  },
  {
    name: 'radius',
    // As exact as somebody has drawn it.
    say: (shape) => (shape.type === 'circle' ? `${Number(radiusInKm(shape).toFixed(2))} km` : ''),
    hear: (shape, text) => void Object.assign(shape, text && { radiusKm: Number.parseFloat(text) }),
  },
  colourPart('color', 'colour', firstColor),
  {
    form: new RegExp(`^(?:${lineStyles.join('|')})$`),
    say: ({ dash }) => dash,
    hear: (shape, dash) => void Object.assign(shape, { dash: dash || null }),
  },
  textPart('emoji', isEmoji),
]);

/** Only what the line says otherwise is written. */
function changedShape({ text, of }: ContentLine): object {
  const before = of as MapShape | undefined;
  if (before && wording.say(before) === text) return before;
  const type = before?.type ?? kinds.find((kind) => text.startsWith(`${kind} |`));
  if (!type) throw new WrongForm(`“${text}” does not begin with what it is: ${kinds.join(', ')}.`);
  const shape = wording.hear(text, before ?? { type, color: firstColor });
  if (!before && !shape.places) throw new WrongForm(`“${text}” says no places.`);
  return shape;
}
