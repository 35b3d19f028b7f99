/*
 * Checks the conversions between hexadecimal and rgb text, and the choice of readable colours,
 * with a table of calls and expected answers. Much of it pins what happens to names, short forms,
 * missing values and numbers out of range. The calls run while the table is built, so one that
 * throws stops the whole table, not just its own test.
 */
import { expect, test } from 'vitest';
import { getContrastColor, getHexColor, hexToRGB, hexToRGB2, isReadableForBlack, lightenColor, RGBToHex, toHex } from './colours.ts';

/**
 * Typed so that it fits a parameter of any type.
 */
const broken = undefined as never;

/**
 * Three digits are cut in pairs: "#abc" gives "ab" = 171, "c" = 12 and an empty blue, which
 * becomes 255. Lightening black by 10 tries 26, 51, 77 and 102 before 128, the first just over
 * half of 255, so it ends at "#808080" as the default of 50 does. A name has no readable channels,
 * and the comparison with NaN makes it count as light.
 */
const cases: [call: string, answer: unknown, expected: unknown][] = [
  ['toHex 300', toHex(300), 'FF'],
  ['toHex -5', toHex(-5), '00'],
  ['toHex 10.9', toHex(10.9), '0A'],
  ['toHex nothing', toHex(), '00'],
  ['toHex of no number', toHex(Number.NaN), '00'],
  ['RGBToHex with alpha', RGBToHex('rgba(255, 0, 0, 0.5)'), '#FF000080'],
  ['RGBToHex with alpha 1', RGBToHex('rgba( 1 , 2 , 3 , 1 )'), '#010203FF'],
  ['RGBToHex without alpha', RGBToHex('rgb(255,0,0)'), '#FF0000'],
  ['RGBToHex of a hexadecimal text', RGBToHex('#abc'), '#abc'],
  ['RGBToHex of a name', RGBToHex('red'), '#FFFFFF'],
  ['RGBToHex of percentages', RGBToHex('rgb(10%,0%,0%)'), '#FFFFFF'],
  ['RGBToHex of nothing', RGBToHex(broken), '#FFFFFF'],
  ['hexToRGB', hexToRGB('#102030', 0.3), 'rgba(16,32,48,0.3)'],
  ['hexToRGB with its own alpha', hexToRGB('#FF000080', 0.3), `rgba(255,0,0,${128 / 255})`],
  ['hexToRGB of three digits', hexToRGB('#abc'), 'rgba(171,12,255,1)'],
  ['hexToRGB of nothing', hexToRGB(broken, 0.5), 'rgba(255,255,255,0.5)'],
  ['hexToRGB2', hexToRGB2('#FF000080'), 'rgb(255,0,0)'],
  ['hexToRGB2 of nothing', hexToRGB2(''), 'rgb(255,255,255)'],
  ['lightenColor', lightenColor('#000000'), '#808080'],
  ['lightenColor, too little for black text', lightenColor('000000', 10), '#808080'],
  ['lightenColor, whole', lightenColor('#123456', 100), '#FFFFFF'],
  ['lightenColor of a light colour', lightenColor('#ffff00', 0), '#ffff00'],
  ['lightenColor of a name', lightenColor('red'), '#FFFFFF'],
  ['getContrastColor at the middle', getContrastColor('#808080'), 'black'],
  ['getContrastColor below the middle', getContrastColor('#7f7f7f'), 'white'],
  ['getContrastColor of three digits', getContrastColor('#fff'), 'black'],
  ['getContrastColor of eight digits', getContrastColor('#000000ff'), 'white'],
  ['getContrastColor of a name', getContrastColor('red'), 'black'],
  ['isReadableForBlack, dark', isReadableForBlack('#7f7f7fff'), false],
  ['isReadableForBlack, light', isReadableForBlack('808080'), true],
  ['isReadableForBlack of a name', isReadableForBlack('red'), true],
  ['getHexColor of eight digits', getHexColor('#00000000'), 'rgba(0,0,0,0)'],
  ['getHexColor of six digits', getHexColor('#a1b2c3'), '#a1b2c3'],
  ['getHexColor of nothing', getHexColor(''), '#FFFFFF'],
];

for (const [call, answer, expected] of cases) test(call, () => expect(answer).toEqual(expected));
