import { regionMap } from '#contract/ai/maps.ts';
import { nearestRamp, RAMPS } from '#contract/powerups/region-colors.ts';
import { type NewRegion, type Region, type RegionMap, readRegionMap } from '#contract/powerups/region-map.ts';
import { colourIn } from '../colour-in.ts';
import { hearParts, type Part, tellParts } from '../parts.ts';
import { type Line, writer } from '../writer.ts';

/** As in "Peru | 120 | category: Team West". */
const parts: readonly Part<Partial<Region>>[] = [
  {
    say: ({ name }) => name,
    hear(region, name) {
      // It is looked up by its name.
      delete region.iso;
      region.name = name;
    },
  },
  {
    form: /^-?\d[\d.,\s]*$/,
    say: ({ value }) => value,
    hear(region, text) {
      const value = Number(text.replaceAll(/[,\s]/g, ''));
      if (text && Number.isFinite(value)) region.value = value;
      else if (!text) delete region.value;
    },
  },
  { name: 'category', say: ({ category }) => category, hear: (region, category) => void Object.assign(region, { category }) },
];

const colours = 'Colours: ';

export default writer({
  asked: ['QZ_MapRegions_ID'],
  answers: regionMap,
  reply({ title, level, shades, regions }) {
    const rows = regions.map(
      ({ name, value, category }): NewRegion => ({ name, ...(value !== null && { value }), ...(category && { category }) }),
    );
    const isValued = rows.filter(({ value }) => value !== undefined).length > rows.length / 2;
    const look = isValued ? { colorMode: 'gradient', paletteColor: shades } : { colorMode: 'categorical', paletteColor: '' };
    return answer({ title, level, ...look, legend: [], regions: rows });
  },
  changes: {
    as: 'lines',
    read(present) {
      const { title, paletteColor, regions } = readPresent(present);
      const lines = regions.map((region): Line => ({ text: tellParts(region, parts), of: region }));
      return { title, lines: [...lines, { text: colours + (paletteColor || 'several'), of: colours }] };
    },
    write({ title, lines }, present) {
      const map = readPresent(present);
      const regions = lines.flatMap(({ text, of }) => {
        if (of === colours || text.startsWith(colours)) return [];
        const region: Partial<Region> = { ...(of as Region | undefined) };
        hearParts(region, text, parts);
        return region;
      });
      const said = lines.find(({ of }) => of === colours)?.text.slice(colours.length) ?? '';
      const shades = said === (map.paletteColor || 'several') ? undefined : rampFor(said);
      return answer({ ...map, title, regions, isChanged: true, ...(shades && { shades }) });
    },
  },
});

const answer = (map: object) => ({ generatedmapregions: JSON.stringify(map) });

/** Of a name like "Greens" or "green", or of a colour. */
function rampFor(said: string): string | undefined {
  const known = Object.keys(RAMPS).find((ramp) => ramp.toLowerCase().replace(/s$/, '') === said.toLowerCase().replace(/s$/, ''));
  const colour = colourIn(said);
  return known ?? (colour && nearestRamp(colour));
}

const readPresent = (present: unknown): RegionMap => readRegionMap({ regions: [], ...Object(present) });
