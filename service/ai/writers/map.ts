import { markerMap } from '#contract/ai/maps.ts';
import { recordsIn } from '#contract/plain-data.ts';
import type { Marker } from '#contract/powerups/marker-map.ts';
import { colourPart, textPart, wordingOf } from '../lines/parts.ts';
import { isEmoji } from '../pictures/emoji-for.ts';
import { filledIn, writer } from '../writer.ts';

/** `place` is where it is to lie. */
type Placed = Partial<Marker> & { place?: string };

const degrees = (value: number) => Number(value.toFixed(5));

/** The form of a line, as in "Our shop | Open on Sundays | 🎉 | colour: #e5484d | at: 47.07 15.44". */
const wording = wordingOf<Placed>([
  textPart('title'),
  textPart('description'),
  textPart('emoji', isEmoji),
  colourPart('color'),
  textPart('place', 'place'),
  {
    name: 'at',
    say: ({ coordinates }) => coordinates && `${degrees(coordinates[1])} ${degrees(coordinates[0])}`,
    hear(marker, text) {
      const [latitude, longitude] = (text.match(/-?\d+(?:\.\d+)?/g) ?? []).map(Number);
      if (latitude === undefined || longitude === undefined) return;
      marker.coordinates = [longitude, latitude];
      delete marker.place;
    },
  },
]);

const answer = (map: object) => ({ generatedmaps: JSON.stringify(map) });

/** The component asks the search for places where those are that have one. */
export default writer({
  asked: ['QZ_Maps_ID'],
  answers: markerMap,
  reply: ({ title, places }) =>
    answer({
      title,
      markers: places.map(({ name, place = name, latitude, longitude, description, emoji, colour }) => ({
        title: name,
        ...(latitude === undefined || longitude === undefined ? { place } : { coordinates: [longitude, latitude] }),
        ...filledIn({ description, emoji, color: colour }),
      })),
    }),
  changes: {
    as: 'lines',
    read: (present) => ({
      title: String(Object(present).title ?? ''),
      lines: recordsIn(Object(present).markers).map((marker) => ({ text: wording.say(marker), of: marker })),
    }),
    hint: () =>
      'A marker has a name, a description, an emoji and "colour: #…". "place: Graz, Austria" or "at: 47.07 15.44", its latitude and longitude, puts it there: a new one needs that, unless its name is its place, and so does one that is to lie elsewhere.',
    write({ title, lines }, present) {
      const markers = lines.map(({ text, of }) => {
        const marker = wording.hear(text, Object(of));
        return of || marker.coordinates ? marker : { place: marker.title, ...marker };
      });
      return answer({ ...Object(present), ...(title && { title }), markers });
    },
  },
});
