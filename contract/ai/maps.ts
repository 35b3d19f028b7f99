import { z } from 'zod';
import { shapeColors } from '../powerups/strategy-shapes.ts';
import { name } from './limits.ts';

/** Maps as a model writes them: it names places, and the search for places knows where they are. */
export const mapFaces = ['📍', '⭐', '🏠', '🏢', '🏨', '🍽️', '☕', '✈️', '🚉', '⚓', '🏖️', '⛰️', '🏛️', '🎉'] as const;

export const markerMap = z.object({
  title: name,
  places: z
    .array(z.object({ place: name, description: z.string().max(300), face: z.enum(mapFaces) }))
    .min(1)
    .max(40),
});

export const regionMap = z.object({
  title: name,
  level: z.enum(['country', 'state']),
  /** Of the values, where there are some. */
  shades: z.enum(['Blues', 'Greens', 'Oranges', 'Purples', 'Reds']),
  regions: z
    .array(z.object({ name, value: z.number().nullable(), category: name.nullable() }))
    .min(1)
    .max(60),
});

export const mostPlanned = 30;

const colourNames = Object.keys(shapeColors) as (keyof typeof shapeColors)[];

/** A plan says by which places a shape goes. */
export const strategyMap = z.object({
  title: name,
  shapes: z
    .array(
      z.object({
        kind: z.enum(['marker', 'circle', 'zone', 'arrow', 'text']),
        label: name,
        places: z.array(name).min(1).max(12),
        /** Of a circle, in km. */
        radius: z.int().min(1).max(5000).nullable(),
        colour: z.enum(colourNames),
      }),
    )
    .min(1)
    .max(mostPlanned),
});

export type StrategyMapAnswer = z.output<typeof strategyMap>;
