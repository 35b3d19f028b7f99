import { z } from 'zod';
import { name } from './limits.ts';

/** Maps as a model writes them: it names places, and the search for places knows where they are. */
export const mapFaces = ['📍', '⭐', '🏠', '🏢', '🏨', '🍽️', '☕', '✈️', '🚉', '⚓', '🏖️', '⛰️', '🏛️', '🎉'] as const;

export const mostPlaces = 40;

export const markerMap = z.object({
  title: name,
  places: z
    .array(z.object({ place: name, description: z.string().max(300), face: z.enum(mapFaces) }))
    .min(1)
    .max(mostPlaces),
});

export const mostMapRegions = 60;

export const regionMap = z.object({
  title: name,
  level: z.enum(['country', 'state']),
  /** Of the values, where there are some. */
  shades: z.enum(['Blues', 'Greens', 'Oranges', 'Purples', 'Reds']),
  regions: z
    .array(z.object({ name, value: z.number().nullable(), category: name.nullable() }))
    .min(1)
    .max(mostMapRegions),
});

export type MarkerMapAnswer = z.output<typeof markerMap>;
export type RegionMapAnswer = z.output<typeof regionMap>;
