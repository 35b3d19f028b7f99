import { z } from 'zod';
import type { FoundPlace, PlaceType } from '#contract/maps.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { Refusal } from '../../Refusal.ts';

/** The servers for what the service's own world does not have, such as streets and houses. */
export const outside = {
  /** An address with {z}, {x} and {y}. */
  get tiles(): string {
    return process.env.QZ_MAP_TILES ?? '';
  },
  get places(): string {
    return process.env.QZ_MAP_PLACES ?? '';
  },
};

export const outsideSource = { maxzoom: 15, attribution: '© OpenStreetMap' };

const limits = { largest: 2 ** 23, mayBePrivate: true, refusesRedirects: true, patience: 10_000 };

/** Answers a tile of the map from the outside server; nothing where that has none. */
export async function relayTile(place: Readonly<Record<'z' | 'x' | 'y', number>>): Promise<Buffer | undefined> {
  const address = outside.tiles.replace(/\{([zxy])\}/g, (_all, name: 'z' | 'x' | 'y') => String(place[name]));
  try {
    return (await fetchOutside(address, limits)).body;
  } catch (error) {
    if (/status (204|404)/.test((error as Error).message)) return undefined;
    throw error;
  }
}

const types = ['country', 'state', 'region', 'county', 'city', 'district', 'locality', 'street', 'house'] as const satisfies PlaceType[];
const optional = z.string().nullish();
const answer = z.object({
  features: z.array(
    z.object({
      geometry: z.object({ coordinates: z.tuple([z.number(), z.number()]) }),
      properties: z.object({
        name: optional,
        type: z.enum(types).catch('locality'),
        countrycode: optional,
        country: optional,
        state: optional,
        city: optional,
        street: optional,
        housenumber: optional,
      }),
    }),
  ),
});

export async function relaySearch(query: string, most: number): Promise<FoundPlace[]> {
  const address = new URL('api', outside.places.replace(/\/?$/, '/'));
  address.search = String(new URLSearchParams({ q: query, limit: String(most) }));
  try {
    const { features } = answer.parse(JSON.parse(String((await fetchOutside(address.href, limits)).body)));
    return features.map(
      ({ geometry: { coordinates }, properties: { name, type, countrycode, country, state, city, street, housenumber } }) => {
        const title = name || [street, housenumber].filter(Boolean).join(' ') || city || country || query;
        const around = [city, state, country].filter((area) => area && area !== title).join(', ');
        return { coordinates, name: title, type, countrycode: countrycode ?? '', around };
      },
    );
  } catch {
    throw new Refusal('The search for places does not answer.', 502);
  }
}
