import { mostRegions, type RegionFeature } from '#contract/maps.ts';
import { type NewRegion, regionKey } from '#contract/powerups/region-map.ts';
import { lookUpRegions } from '../service.ts';

type Asked = Pick<NewRegion, 'name' | 'iso' | 'level'>;

/** What the service has answered to any map of this window; null for a name that it does not know. */
const known = new Map<string, RegionFeature | null>();
const keyAt = (region: Asked, level: string) => `${region.level ?? level} ${regionKey(region)}`;

/** The outline of a region; nothing when it was not asked for yet. */
export const regionOutline = (region: Asked, level: string): RegionFeature | null | undefined => known.get(keyAt(region, level));

/** Asks for the outlines that are not there yet. Rejects when the service does not answer. */
export async function loadOutlines(regions: readonly Asked[], level: string): Promise<void> {
  const missing = regions.filter((region) => !known.has(keyAt(region, level)));
  for (const each of new Set(missing.map((region) => region.level ?? level))) {
    const asked = missing.filter((region) => (region.level ?? level) === each);
    const names = asked.map(({ name, iso }) => (name ? { name } : { iso }));
    const features: RegionFeature[] = [];
    for (let at = 0; at < names.length; at += mostRegions)
      features.push(...(await lookUpRegions(each, names.slice(at, at + mostRegions))).features);
    const found = new Map(features.map((feature) => [feature.properties._name, feature]));
    for (const region of asked) known.set(keyAt(region, level), found.get(region.name || region.iso || '') ?? null);
  }
}
