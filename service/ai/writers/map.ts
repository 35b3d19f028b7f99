import { markerMap } from '#contract/ai/maps.ts';
import { recordsIn } from '#contract/plain-data.ts';
import type { Marker } from '#contract/powerups/marker-map.ts';
import { hearParts, type Part, tellParts } from '../lines/parts.ts';
import { colourIn } from '../pictures/colour-in.ts';
import { isEmoji } from '../pictures/emoji-for.ts';
import { writer } from '../writer.ts';

/** `place` is where it is to lie. */
type Placed = Partial<Marker> & { place?: string };

const degrees = (value: number) => Number(value.toFixed(5));

/** As in "Our shop | Open on Sundays | 🎉 | colour: #e5484d | at: 47.07 15.44". */
const parts: readonly Part<Placed>[] = [
  { say: ({ title }) => title, hear: (marker, title) => void Object.assign(marker, { title }) },
  { say: ({ description }) => description, hear: (marker, description) => void Object.assign(marker, { description }) },
  { form: isEmoji, say: ({ emoji }) => emoji, hear: (marker, emoji) => void Object.assign(marker, { emoji }) },
  { name: 'colour', say: ({ color }) => color, hear: (marker, text) => void Object.assign(marker, { color: colourIn(text) ?? '' }) },
  { name: 'place', say: ({ place }) => place, hear: (marker, place) => void Object.assign(marker, { place }) },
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
];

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
        ...(description && { description }),
        ...(emoji && { emoji }),
        ...(colour && { color: colour }),
      })),
    }),
  changes: {
    as: 'lines',
    read: (present) => ({
      title: String(Object(present).title ?? ''),
      lines: recordsIn(Object(present).markers).map((marker) => ({ text: tellParts(marker as Placed, parts), of: marker })),
    }),
    hint: () =>
      'A marker has a name, a description, an emoji and "colour: #…". "place: Graz, Austria" or "at: 47.07 15.44", its latitude and longitude, puts it there: a new one needs that, unless its name is its place, and so does one that is to lie elsewhere.',
    write({ title, lines }, present) {
      const markers = lines.map(({ text, of }) => {
        const marker: Placed = { ...(of as Marker | undefined) };
        hearParts(marker, text, parts);
        return of || marker.coordinates ? marker : { place: marker.title, ...marker };
      });
      return answer({ ...Object(present), ...(title && { title }), markers });
    },
  },
});
