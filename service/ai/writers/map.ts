import { type MarkerMapAnswer, mapFaces, markerMap, mostPlaces } from '#contract/ai/maps.ts';
import { isRecord } from '#contract/plain-data.ts';
import { Refusal } from '../../Refusal.ts';
import { writer } from '../writer.ts';

/** The component asks the search for places where those are that come without coordinates. */
export default writer({
  asked: ['QZ_Maps_ID'],
  answers: markerMap,
  reply({ title, places }, { present }) {
    const known = markersIn(present);
    const markers = places.map(({ place, description, face }) => {
      // What the user has given a marker besides, such as a colour, stays with its name.
      const before = known.find((marker) => marker.title === place);
      const emoji = before?.emoji && faceIn(before) === face ? before.emoji : face;
      return { ...before, title: place, description, emoji };
    });
    return { generatedmaps: JSON.stringify({ title, markers }) };
  },
  changes: {
    as: 'whole',
    read,
    without: ({ title, places }, names) => ({ title, places: places.filter(({ place }) => !names.has(place)) }),
  },
});

function read(present: unknown): MarkerMapAnswer {
  const markers = markersIn(present);
  // Written anew it would lose the rest.
  if (markers.length > mostPlaces) throw new Refusal('This map is too large for the AI to change.');
  const places = markers.map((marker) => ({
    place: String(marker.title ?? ''),
    description: String(marker.description ?? ''),
    face: faceIn(marker),
  }));
  return { title: String(Object(present).title ?? ''), places };
}

/** One that a model does not know it takes for a pin. */
const faceIn = ({ emoji }: Record<string, unknown>) => mapFaces.find((face) => face === emoji) ?? mapFaces[0];

function markersIn(present: unknown): Record<string, unknown>[] {
  const markers: unknown = Object(present).markers;
  return Array.isArray(markers) ? markers.filter(isRecord) : [];
}
