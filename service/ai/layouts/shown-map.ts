import type { z } from 'zod';
import type { ElementOf } from '#contract/powerups/design.ts';
import type { shownMap } from '../forms/design.ts';

/** The map that a model has described, which shows what it marks. */
export function mapOf({ countries }: z.output<typeof shownMap>): Pick<ElementOf<'map'>, 'focus' | 'regions'> {
  const regions = countries.map(({ country, value }) => ({ id: country.toUpperCase(), ...(typeof value === 'number' && { value }) }));
  return regions.length > 0 ? { regions, focus: regions.map(({ id }) => id) } : {};
}
