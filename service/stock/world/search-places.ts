import type { FoundPlace } from '#contract/maps.ts';
import { outside, relaySearch } from './outside.ts';
import { openPlaces } from './Places.ts';

/** The best first, from the outside server where one is set. */
export const searchPlaces = async (query: string, most = 6): Promise<readonly FoundPlace[]> =>
  outside.places ? relaySearch(query, most) : searchOwnPlaces(query, most);

export const searchOwnPlaces = async (query: string, most = 6): Promise<readonly FoundPlace[]> =>
  (await openPlaces('')).search(query, most);
