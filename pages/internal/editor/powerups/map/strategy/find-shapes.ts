import type { LngLat } from '#contract/maps.ts';
import { distanceKm, type MapShape, type NewShape, verticesOf } from '#contract/powerups/strategy-shapes.ts';
import { findMapPlaces } from '../service.ts';

/** The least radius around a place, in km. */
const leastAround = 30;

/** Puts a shape that the AI names by its places where these are. `lost` hears each that nobody knows; without enough of them there is none. */
export async function findShape(shape: MapShape, lost: (place: string) => void): Promise<MapShape | undefined> {
  const { type, places } = shape;
  if (verticesOf(shape).length > 0 || !Array.isArray(places)) return shape;
  const found = await Promise.all(
    places.map(async (place) => {
      const [known] = await findMapPlaces(String(place)).catch(() => []);
      if (!known) lost(String(place));
      return known?.coordinates;
    }),
  );
  const known = found.filter((at) => at !== undefined);
  return known.length > (type === 'arrow' ? 1 : 0) ? { ...shape, ...layOut(type, known) } : undefined;
}

/** A zone needs three places. With fewer it is a circle around them. */
function layOut(type: MapShape['type'], places: readonly LngLat[]): Pick<NewShape, 'type' | 'coordinates' | 'radiusKm'> {
  const [first] = places as [LngLat];
  if (type === 'arrow') return { type, coordinates: places };
  if (type !== 'zone') return { type, coordinates: first };
  const mean = (axis: 0 | 1) => places.reduce((sum, at) => sum + at[axis], 0) / places.length;
  const middle: LngLat = [mean(0), mean(1)];
  const farthest = Math.max(...places.map((at) => distanceKm(middle, at)));
  if (places.length < 3) return { type: 'circle', coordinates: middle, radiusKm: Math.round(Math.max(leastAround, farthest * 1.2)) };
  const angle = ([longitude, latitude]: LngLat) => Math.atan2(latitude - middle[1], longitude - middle[0]);
  // In turn around their middle, so that its edge does not cross itself, and with some room about them.
  const around = [...places].sort((one, other) => angle(one) - angle(other));
  return { type, coordinates: around.map(([x, y]) => [middle[0] + (x - middle[0]) * 1.2, middle[1] + (y - middle[1]) * 1.2] as const) };
}
