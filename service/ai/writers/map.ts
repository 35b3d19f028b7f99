import { markerMap } from '#contract/ai/maps.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { Marker } from '#contract/powerups/marker-map.ts';
import { distanceKm } from '#contract/powerups/strategy-shapes.ts';
import { colourIn } from '../colour-in.ts';
import { hearParts, type Part, tellParts } from '../parts.ts';
import { writer } from '../writer.ts';

/** One that has another name now may mean another place, and a new one may say elsewhere where it is. */
type Renamed = Partial<Marker> & { was?: string; place?: string };

/** As in "Vienna | Concert | 🎉 | colour: #e5484d". */
const parts: readonly Part<Renamed>[] = [
  {
    say: ({ title }) => title || 'Untitled',
    hear(marker, title) {
      if (marker.coordinates) marker.was = marker.title ?? '';
      marker.title = title;
    },
  },
  { say: ({ description }) => description, hear: (marker, description) => void Object.assign(marker, { description }) },
  {
    form: /^(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\u200d|\ufe0f)+$/u,
    say: ({ emoji }) => emoji,
    hear: (marker, emoji) => void Object.assign(marker, { emoji }),
  },
  {
    name: 'colour',
    say: ({ color }) => color,
    hear: (marker, text) => void Object.assign(marker, { color: colourIn(text) ?? marker.color }),
  },
];

/** The component asks the search for places where those are that come without coordinates. */
export default writer({
  asked: ['QZ_Maps_ID'],
  answers: markerMap,
  reply: ({ title, places }) =>
    answer({ title, markers: places.map(({ place, description, face }) => ({ title: place, description, emoji: face })) }),
  changes: {
    as: 'lines',
    read: (present) => ({
      title: String(Object(present).title ?? ''),
      lines: markersIn(present).map((marker) => ({ text: tellParts(marker, parts), of: marker })),
    }),
    write({ title, lines }, present, words = '') {
      const markers = lines.map(({ text, of }) => {
        const marker: Renamed = { ...(of as Marker | undefined) };
        hearParts(marker, text, parts);
        // Among shops a small model calls a new one "Shop" too, and then says "Vienna".
        const place = of || nameIn(marker.title, words) ? undefined : nameIn(marker.description, words);
        if (place) marker.place = place;
        return marker;
      });
      return answer({ ...Object(present), ...(title && { title }), markers });
    },
  },
  /** "Graz" instead of "Vienna" lies elsewhere, and a shop with another name where it was. */
  async finish({ generatedmaps }) {
    const map = JSON.parse(String(generatedmaps)) as { markers: Renamed[] };
    for (const marker of map.markers) {
      const { was, place, title = '', coordinates } = marker;
      delete marker.was;
      delete marker.place;
      const found = place && (await find(place));
      if (found) Object.assign(marker, { id: crypto.randomUUID(), coordinates: found.coordinates, geoType: found.type });
      if (!was || !coordinates) continue;
      const [before, now] = await Promise.all([find(was), find(title)]);
      if (before && now && distanceKm(before.coordinates, coordinates) < 50)
        Object.assign(marker, { coordinates: now.coordinates, geoType: now.type });
    }
    return answer(map);
  },
});

/** The longest name in a text that the user has said too. */
function nameIn(text: string | undefined, words: string): string | undefined {
  const names = text?.match(/\p{Lu}[\p{L}'-]+(?: \p{Lu}[\p{L}'-]+)*/gu) ?? [];
  const all = [...names, ...names.flatMap((name) => name.split(' '))];
  return all.find((name) => words.toLowerCase().includes(name.toLowerCase()));
}

const answer = (map: object) => ({ generatedmaps: JSON.stringify(map) });

/** Agents have this kind in the main process, without the world. */
async function find(name: string) {
  const { searchPlaces } = await import('../../stock/world/search-places.ts');
  return (await searchPlaces(name, 1).catch(() => []))[0];
}

function markersIn(present: unknown): Marker[] {
  const markers: unknown = Object(present).markers;
  return Array.isArray(markers) ? markers.filter(isRecord).map((marker) => marker as unknown as Marker) : [];
}
