import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { PRESETS } from '#contract/powerups/design/presets.ts';
import type { ElementOf } from '#contract/powerups/design.ts';

/** What a map on a page shows: the world without countries. Each has its code and the value that colours it. */
export const shownMap = z.object({
  countries: z.array(z.object({ country: z.string().length(2).describe('"ES"'), value: z.number().nullish() })),
});

/** The map that a model has described, which shows what it marks. */
export function mapOf({ countries }: z.output<typeof shownMap>): Pick<ElementOf<'map'>, 'focus' | 'regions'> {
  const regions = countries.map(({ country, value }) => ({ id: country.toUpperCase(), ...(typeof value === 'number' && { value }) }));
  return regions.length > 0 ? { regions, focus: regions.map(({ id }) => id) } : {};
}

/** A poster, post or slide as a model writes it: what it says, from the top, and its colours. Where all of it stands follows from the page. */
export const design = z.object({
  title: z.string(),
  /** The format, if the user names one. */
  format: z.enum(PRESETS.map(({ key }) => key) as [string, ...string[]]).optional(),
  heading: name,
  lines: z.array(name),
  /** What is listed with its price, its time or the like, in two columns. */
  list: z.array(z.object({ what: z.string(), value: z.string() })),
  /** The words of a button, if somebody is to do something. */
  button: z.string().optional(),
  /** What a photo shows that suits it. */
  photo: z.string().optional(),
  /** What a QR code says; empty where the user has not told it. */
  code: z.string().optional(),
  map: shownMap.optional(),
  background: hex,
  accent: hex,
});

export type DesignAnswer = z.output<typeof design>;
