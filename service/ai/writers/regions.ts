import { regionMap } from '#contract/ai/maps.ts';
import { nearestRamp, RAMPS } from '#contract/powerups/region-colors.ts';
import { type NewRegion, type Region, type RegionMap, readRegionMap } from '#contract/powerups/region-map.ts';
import { hearParts, type Part, tellParts } from '../lines/parts.ts';
import { colourIn } from '../pictures/colour-in.ts';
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
    form: /^-?\d[\d.]*$/,
    say: ({ value }) => value,
    hear(region, text) {
      if (text) region.value = Number(text);
      else delete region.value;
    },
  },
  { name: 'category', say: ({ category }) => category, hear: (region, category) => void Object.assign(region, { category }) },
  {
    name: 'description',
    say: ({ description }) => description,
    hear: (region, description) => void Object.assign(region, { description }),
  },
  { name: 'colour', say: ({ color }) => color, hear: (region, text) => void Object.assign(region, { color: colourIn(text) }) },
];

const shades = 'Shades: ';

export default writer({
  asked: ['QZ_MapRegions_ID'],
  answers: regionMap,
  reply({ title, level, shades, regions }) {
    const rows = regions.map(
      ({ name, value, category, description, colour }): NewRegion => ({
        name,
        ...(typeof value === 'number' && { value }),
        ...(category && { category }),
        ...(description && { description }),
        ...(colour && { color: colour }),
      }),
    );
    const look = shades ? { colorMode: 'gradient', paletteColor: shades } : { colorMode: 'categorical', paletteColor: '' };
    return answer({ title, level, ...look, legend: [], regions: rows });
  },
  changes: {
    as: 'lines',
    read(present) {
      const { title, paletteColor, regions } = readPresent(present);
      const lines = regions.map((region): Line => ({ text: tellParts(region, parts), of: region }));
      return { title, lines: [...lines, { text: shades + (paletteColor || 'none'), of: shades }] };
    },
    hint: () =>
      `Behind a region can stand its value, a number without a unit, and "category: …", "description: …", "colour: #…". The last line says from what the colours of the values are made: ${Object.keys(RAMPS).join(', ')}, or a colour.`,
    write({ title, lines }, present) {
      const map = readPresent(present);
      const isShades = ({ of, text }: Line) => of === shades || text.startsWith(shades);
      const regions = lines
        .filter((line) => !isShades(line))
        .map(({ text, of }) => {
          const region: Partial<Region> = { ...(of as Region | undefined) };
          hearParts(region, text, parts);
          return region;
        });
      const said = lines.find(isShades)?.text.slice(shades.length).trim() ?? '';
      const wanted = said === (map.paletteColor || 'none') ? undefined : rampFor(said);
      return answer({ ...map, title, regions, isChanged: true, ...(wanted && { shades: wanted }) });
    },
  },
});

const answer = (map: object) => ({ generatedmapregions: JSON.stringify(map) });

/** Of a name like "Greens", or of a colour. */
function rampFor(said: string): string | undefined {
  const colour = colourIn(said);
  return Object.hasOwn(RAMPS, said) ? said : colour && nearestRamp(colour);
}

const readPresent = (present: unknown): RegionMap => readRegionMap({ regions: [], ...Object(present) });
