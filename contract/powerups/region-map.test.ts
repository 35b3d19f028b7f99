/*
 * Checks the choice and spread of shades, the reading of pasted lines and the changes to a region
 * map. Expected shades are given as indexes into the ramp, 0 being the lightest, so no test
 * depends on the hex codes of the colour schemes. The tests of map changes run several changes on
 * one map, and each expectation builds on the steps before it, so their order matters.
 */
import { expect, test } from 'vitest';
import { lerpHex, nearestRamp, RAMPS, shadeRows, shadesOf } from './region-colors.ts';
import { parsePaste, readRegionMap, regionMapChanges } from './region-map.ts';

// Several lie close to a limit: #0d9488 has a hue of about 175 where blues start at 170, #ea580c
// about 21 where oranges start at 20, and #6b7280 a saturation of 0.09 where greys end at 0.12.
test.each([
  ['#3b82f6', 'Blues'],
  ['#6b7280', 'Greys'],
  ['#0d9488', 'Blues'],
  ['#ea580c', 'Oranges'],
  ['#f00', 'Reds'],
  ['#7C3AED', 'Purples'],
])('the ramp nearest to %s is %s', (color, ramp) => expect(nearestRamp(color)).toBe(ramp));

test('shades begin and end with the ramp, and follow the rank of the values', () => {
  const [first, last] = [RAMPS.Reds[0], RAMPS.Reds.at(-1)];
  expect([shadesOf('Reds', 1), shadesOf('#ff0000', 2)]).toEqual([[last], [first, last]]);
  // Halfway is 127.5, which rounds up to 128, or 80 in hex.
  expect(lerpHex('#000', '#ffffff', 0.5)).toBe('#808080');
  // The count must be the number of shades that shadeRows itself picks, from 3 to 7; with another
  // one, indexOf may find nothing and give -1.
  const shadesAt = (values: (number | string | undefined)[], count: number) => {
    const rows = shadeRows(
      values.map((value) => ({ value, color: '' })),
      'Reds',
    );
    return rows.map(({ color }) => shadesOf('Reds', count).indexOf(color));
  };
  // Ten ranks share seven shades: rank 3 gets floor(3 / 10 * 7) = 2, as does rank 4.
  expect(shadesAt([10, 9, 8, 7, 6, 5, 4, 3, 2, 1], 7)).toEqual([6, 5, 4, 4, 3, 2, 2, 1, 0, 0]);
  // Two rows still draw on three shades, so the darkest stays unused. In the last case one value
  // among three rows is less than half, so the shades go by position.
  expect([shadesAt([1, 2], 3), shadesAt([5], 3), shadesAt([undefined, 3, undefined], 3)]).toEqual([[0, 1], [0], [0, 1, 2]]);
  // The text "20" ranks as a number, above 3.
  expect(shadesAt([1, '20', 3], 3)).toEqual([0, 2, 1]);
});

test('pasted lines become regions with values', () => {
  // Two of these lines yield no region, yet only one counts as skipped. Text that is no number
  // leaves Spain without a value.
  expect(parsePaste('France, 12\r\n\n, 5\nSpain;x')).toEqual({
    rows: [{ name: 'France', value: 12 }, { name: 'Spain' }],
    skipped: 1,
    isTruncated: false,
  });
  // A comma may part name and value, belong to the name, group thousands as in 1,200 or mark
  // decimals as in 5,5.
  expect(parsePaste('A\t$ 3.5 million\nB, 1,200\nLyon\t5,5\nC, about 5\nGeorgia, USA\nEgypt, Arab Rep.\t7\nMontana, USA, 8').rows).toEqual([
    { name: 'A', value: 3.5 },
    { name: 'B', value: 1200 },
    { name: 'Lyon', value: 5.5 },
    { name: 'C', value: 5 },
    { name: 'Georgia, USA' },
    { name: 'Egypt, Arab Rep.', value: 7 },
    { name: 'Montana, USA', value: 8 },
  ]);
  const lines = (count: number) => Array.from({ length: count }, (_, index) => `Place ${index}`).join('\n');
  // The line break at the end must not count as a line, or 500 places would already be too many.
  expect([500, 501].map((count) => parsePaste(`${lines(count)}\n`).isTruncated)).toEqual([false, true]);
});

test('a region is known by its name, whatever its case, and is looked up where it was added', () => {
  const map = readRegionMap({ regions: [{ name: 'Georgia', value: 1 }, { name: 'Peru' }] });
  // GEORGIA updates the existing region, which keeps its place and spelling but takes the new
  // value and level.
  regionMapChanges.addregions(map, { regions: [{ name: 'Texas' }, { name: 'GEORGIA', value: 2 }], level: 'state' });
  expect(map.regions.map(({ name, value, level }) => [name, value, level])).toEqual([
    ['Georgia', 2, 'state'],
    ['Peru', undefined, undefined],
    ['Texas', undefined, 'state'],
  ]);
  regionMapChanges.editregion(map, { name: 'texas', region: { color: '#112233' } });
  regionMapChanges.palettechange(map, { color: 'Greens' });
  expect([map.colorMode, map.paletteColor, map.legend]).toEqual(['gradient', 'Greens', []]);
  regionMapChanges.deleteregion(map, { name: 'texas' });
  expect(map.regions).toHaveLength(2);
});

test('on a map with a palette a new value or region shades all anew, but for colours that were picked', () => {
  const map = readRegionMap({ regions: [] });
  regionMapChanges.palettechange(map, { color: 'Blues' });
  const countries = ['Peru', 'Chile', 'Cuba', 'Fiji', 'Mali'];
  regionMapChanges.addregions(map, { regions: countries.map((name, index) => ({ name, value: index + 7 })) });
  // Works while the map has 3 to 7 regions, since then there are as many shades as regions.
  const shades = () => map.regions.map(({ color = '' }) => shadesOf('Blues', map.regions.length).indexOf(color));
  expect(shades()).toEqual([0, 1, 2, 3, 4]);
  // Peru moves from the lowest value to the highest, so each of the others drops one shade.
  regionMapChanges.editregion(map, { name: 'Peru', region: { value: 5000 } });
  expect(shades()).toEqual([4, 0, 1, 2, 3]);
  // The darkest shade, too.
  regionMapChanges.editregion(map, { name: 'Chile', region: { color: shadesOf('Blues', 1)[0] as string } });
  regionMapChanges.addregions(map, { regions: [{ name: 'Togo', value: 1 }] });
  // Chile keeps its picked colour but still holds rank 1, which is why shade 1 appears nowhere.
  expect(shades()).toEqual([5, 5, 2, 3, 4, 0]);
  // With equal values the ranks follow the order of the list. Chile stays dark although the new
  // regions come without isPicked, so the mark outlasts a rewrite.
  regionMapChanges.rewrite(map, { title: '', regions: map.regions.map(({ isPicked: _, ...region }) => ({ ...region, value: 1 })) });
  expect(shades()).toEqual([0, 5, 2, 3, 4, 5]);
  // Choosing a palette, even the same one, gives up the picked colours.
  regionMapChanges.palettechange(map, { color: 'Blues' });
  expect(shades()).toEqual([0, 1, 2, 3, 4, 5]);
});

test('what is no map is refused, and one of an older version is complete', () => {
  expect(() => readRegionMap('regions')).toThrow();
  // With nothing but a code, the region takes it as its name, and in lower case as its id.
  expect(readRegionMap({ regions: [{ iso: 'FR' }] })).toMatchObject({
    title: 'Regions',
    level: 'country',
    regions: [{ name: 'FR', id: 'fr' }],
  });
});
