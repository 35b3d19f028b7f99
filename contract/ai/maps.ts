import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { RAMPS } from '#contract/powerups/region-colors.ts';
import { lineStyles, MAX_SHAPES } from '#contract/powerups/strategy-shapes.ts';

// Maps as a model writes them: it names places, and the search for places knows where towns and countries are.

export const markerMap = z.object({
  title: z.string(),
  places: z
    .array(
      z.object({
        name,
        /** The words by which the place is found, where the name does not say them. */
        place: z.string().optional(),
        /** The coordinates, where they are known: then nobody searches for the name. */
        latitude: z.number().min(-90).max(90).optional(),
        longitude: z.number().min(-180).max(180).optional(),
        description: z.string().optional(),
        emoji: z.string().optional(),
        colour: hex.optional(),
      }),
    )
    .min(1),
});

export const regionMap = z.object({
  title: z.string(),
  level: z.enum(['country', 'state']),
  /** The ramp of colours for the values; null where categories are coloured. */
  shades: z.enum(Object.keys(RAMPS) as [string, ...string[]]).nullable(),
  regions: z
    .array(
      z.object({
        name,
        value: z.number().nullish(),
        category: z.string().nullish(),
        description: z.string().optional(),
        colour: hex.optional(),
      }),
    )
    .min(1),
});

/** A plan says by which places a shape goes. */
export const strategyMap = z.object({
  title: z.string(),
  shapes: z
    .array(
      z
        .object({
          kind: z.enum(['marker', 'circle', 'zone', 'arrow', 'text']),
          label: z.string(),
          places: z.array(name).min(1),
          /** The radius of a circle, in km. */
          radius: z.number().positive().nullish(),
          colour: hex.optional(),
          line: z.enum(lineStyles).optional(),
          /** The face of a marker. */
          emoji: z.string().optional(),
        })
        .refine(({ kind, places }) => ['zone', 'arrow'].includes(kind) || places.length === 1, 'A marker, circle or text has one place.'),
    )
    .min(1)
    .max(MAX_SHAPES),
});

export type StrategyMapAnswer = z.output<typeof strategyMap>;
