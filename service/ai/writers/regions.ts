import { mostMapRegions, type RegionMapAnswer, regionMap } from '#contract/ai/maps.ts';
import { type NewRegion, type RegionMap, readRegionMap } from '#contract/powerups/region-map.ts';
import { Refusal } from '../../Refusal.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_MapRegions_ID'],
  answers: regionMap,
  reply({ title, level, shades, regions }, { present }) {
    const known = present ? readPresent(present).regions : [];
    const rows = regions.map(({ name, value, category }): NewRegion => {
      // Its own colour and description stay with a region.
      const { id: _, value: _value, category: _category, ...before } = known.find((region) => region.name === name) ?? { id: '' };
      return { ...before, name, ...(value !== null && { value }), ...(category && { category }) };
    });
    const isValued = rows.filter(({ value }) => value !== undefined).length > rows.length / 2;
    const look = isValued ? { colorMode: 'gradient', paletteColor: shades } : { colorMode: 'categorical', paletteColor: '' };
    return { generatedmapregions: JSON.stringify({ title, level, ...look, legend: [], regions: rows }) };
  },
  changes: {
    as: 'whole',
    read,
    without: ({ regions, ...rest }, names) => ({ ...rest, regions: regions.filter(({ name }) => !names.has(name)) }),
  },
});

function read(present: unknown): RegionMapAnswer {
  const { title, level, paletteColor, regions } = readPresent(present);
  // Written anew it would lose the rest.
  if (regions.length > mostMapRegions) throw new Refusal('This map is too large for the AI to change.');
  return {
    title,
    level: level === 'country' ? 'country' : 'state',
    shades: regionMap.shape.shades.catch('Blues').parse(paletteColor),
    regions: regions.map(({ name, value, category }) => ({ name, value: value ?? null, category: category || null })),
  };
}

const readPresent = (present: unknown): RegionMap => readRegionMap({ regions: [], ...Object(present) });
