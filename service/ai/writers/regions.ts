import { regionMap } from '#contract/ai/maps.ts';
import { nearestRamp, RAMPS } from '#contract/powerups/region-colors.ts';
import { type NewRegion, type Region, type RegionMap, readRegionMap } from '#contract/powerups/region-map.ts';
import { lineOfAll } from '../lines/lines.ts';
import { colourPart, textPart, wordingOf } from '../lines/parts.ts';
import { colourIn } from '../pictures/colour-in.ts';
import { type ContentLine, filledIn, writer } from '../writer.ts';

/** The form of a line, as in "Peru | 120 | category: Team West". */
const wording = wordingOf<Partial<Region>>([
  {
    say: ({ name }) => name,
    hear(region, name) {
      // A region with another name is looked up by that, and no longer by its code.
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
  textPart('category', 'category'),
  textPart('description', 'description'),
  colourPart('color'),
]);

const shades = lineOfAll('Shades: ');

export default writer({
  asked: ['QZ_MapRegions_ID'],
  answers: regionMap,
  reply({ title, level, shades, regions }) {
    const rows = regions.map(
      ({ name, value, category, description, colour }): NewRegion => ({
        name,
        ...(typeof value === 'number' && { value }),
        ...filledIn({ category, description, color: colour }),
      }),
    );
    const look = shades ? { colorMode: 'gradient', paletteColor: shades } : { colorMode: 'categorical', paletteColor: '' };
    return answer({ title, level, ...look, legend: [], regions: rows });
  },
  changes: {
    as: 'lines',
    read(present) {
      const { title, paletteColor, regions } = readPresent(present);
      const lines = regions.map((region): ContentLine => ({ text: wording.say(region), of: region }));
      return { title, lines: [...lines, ...shades.tell(paletteColor || 'none')] };
    },
    hint: () =>
      `Behind a region can stand its value, a number without a unit, and "category: …", "description: …", "colour: #…". The last line says from what the colours of the values are made: ${Object.keys(RAMPS).join(', ')}, or a colour.`,
    write({ title, lines }, present) {
      const map = readPresent(present);
      const { said = '', others } = shades.read(lines);
      const regions = others.map(({ text, of }) => wording.hear(text, Object(of)));
      const wanted = said === (map.paletteColor || 'none') ? undefined : rampFor(said);
      return answer({ ...map, title, regions, isChanged: true, ...(wanted && { shades: wanted }) });
    },
  },
});

const answer = (map: object) => ({ generatedmapregions: JSON.stringify(map) });

/** The ramp for a name like "Greens", or for a colour. */
function rampFor(said: string): string | undefined {
  const colour = colourIn(said);
  return Object.hasOwn(RAMPS, said) ? said : colour && nearestRamp(colour);
}

const readPresent = (present: unknown): RegionMap => readRegionMap({ regions: [], ...Object(present) });
