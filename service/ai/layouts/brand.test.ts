/*
 * Checks how brand colours and logos are picked: colours both directly and through the JSON a
 * chart reply carries, logos by the ground they lie on and the box they must fit.
 */
import { expect, test } from 'vitest';
import chart from '../writers/chart.ts';
import { type Brand, fitLogo, logoOn, seriesColors } from './brand.ts';

const brand = (...colors: string[]): Brand => ({ words: '', colors, headingFont: '', bodyFont: '' });

test('a chart has the colours that show on white, and other shades once they are used up', () => {
  const answer = { title: 'Rain', labels: ['May'], series: [{ name: 'Oslo', values: [53] }] };
  const { generatedcharts } = chart.reply(answer, {
    asked: 'QZ_VerticalBarChart',
    data: {},
    brand: brand('#ffffff', '#7a1f5c', '#0a7ea4'),
  });
  expect(JSON.parse(String(generatedcharts)).chartColors.slice(0, 2)).toEqual(['#7a1f5c', '#0a7ea4']);
  // Two colours in five shades each give exactly ten; an eleventh would repeat the first.
  expect(new Set(seriesColors(brand('#7a1f5c', '#0a7ea4'), 10)).size).toBe(10);
  expect(chart.reply(answer, { asked: 'QZ_VerticalBarChart', data: {} }).generatedcharts).not.toContain('chartColors');
});

test('on a dark ground stands the logo for that, in its own proportions', () => {
  const [logo, logoDark] = [1, 2].map((w) => ({ id: String(w), url: '', w: w * 100, h: 100 }));
  const both = { ...brand(), logo, logoDark };
  expect([logoOn(both, '#101010')?.id, logoOn(both, '#fafafa')?.id, logoOn({ ...both, logoDark: undefined }, '#101010')?.id]).toEqual([
    '2',
    '1',
    '1',
  ]);
  // 200 by 100 is halved to fit; without a size, 3 to 1 is assumed, so 90 wide gives 30 high.
  expect([fitLogo(both.logoDark as never, { w: 100, h: 100 }), fitLogo({ id: '', url: '', w: 0, h: 0 }, { w: 90, h: 90 })]).toEqual([
    { w: 100, h: 50 },
    { w: 90, h: 30 },
  ]);
});
