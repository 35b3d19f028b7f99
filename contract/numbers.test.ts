/*
 * Pins down how typed texts become numbers, days and times, and how an ambiguous cell is rewritten
 * as it comes in. The first tables feed single texts to `parseNumber` and `parseMoment`, which
 * know nothing of a country. The later ones add the customs of a locale and the neighbouring
 * cells, by which `settleCell` and `settleCells` choose between two readings. What they return
 * must then mean the same to the plain parsers, so the expected texts below rest on the readings
 * above.
 */
import { expect, test } from 'vitest';
import { type Customs, customsOf } from './locale.ts';
import { parseDay, parseMoment } from './moments.ts';
import { parseNumber } from './numbers.ts';
import { localCell, settleCell, settleCells } from './settle-cells.ts';

// Of one mark before three digits, the comma parts thousands and the point begins decimals: 1,200
// is 1200, but 1.200 is 1.2. Brackets make a debt only around a number with decimals or parted
// thousands, so (2027) stays text.
test.each<[string, number | undefined]>([
  ['7,50', 7.5],
  ['1.234,56', 1234.56],
  ['1,234.56', 1234.56],
  ['1,23,456.50', 123_456.5],
  ['1 234,56', 1234.56],
  ['1\u202f234,56\u00a0€', 1234.56],
  ["1'234.50", 1234.5],
  ['1,200', 1200],
  ['1.200', 1.2],
  ['0,125', 0.125],
  ['CHF 12', 12],
  ['12,50 zł', 12.5],
  ['R$ 12,50', 12.5],
  ['-$1,250.00', -1250],
  ['€ -12,50', -12.5],
  ['-   1.250,00 €', -1250],
  ['($1,250.00)', -1250],
  ['EUR 1.200,-', 1200],
  ['1.200,-- €', 1200],
  ['Fr. 12.-', undefined],
  ['CHF 12.-', 12],
  ['1.250,00-', -1250],
  ['12,50- EUR', -12.5],
  ['10-12', undefined],
  ['2027-12', undefined],
  ['50 %', 50],
  ['(2027)', undefined],
  ['5 kg', undefined],
  ['31.12.2027', undefined],
  ['8:30', undefined],
  ['TOP 10', undefined],
  ['１，２００円', 1200],
  ['￥１２０．５', 120.5],
  ['－１２％', -12],
  ['١٬٢٣٤٫٥ ريال', 1234.5],
  ['\u200f١٬٢٥٠٫٥٠ ج.م.\u200f', 1250.5],
  ['\u061c-١٢٠٠', -1200],
  ['۱۲', 12],
  ['१२', 12],
  ['๑๒ บาท', 12],
  ['１２月', undefined],
  ['1.2.3', undefined],
])('%s is the number %s', (text, number) => expect(parseNumber(text)).toBe(number));

// Without a hint 3/4/2027 is the fourth of March, while 31/12/2027 can only begin with the day.
// Seconds count from midnight or as a duration, which may pass 24 hours or be negative: 42:30:15
// is 151200 + 1800 + 15 = 153015.
test.each<[string, object | undefined]>([
  ['31.12.2027', { day: '2027-12-31' }],
  ['31.12.27', { day: '2027-12-31' }],
  ['31/12/2027', { day: '2027-12-31' }],
  ['12/31/27', { day: '2027-12-31' }],
  ['3/4/2027', { day: '2027-03-04' }],
  ['2027-3-4', { day: '2027-03-04' }],
  ['31. Dezember 2027', { day: '2027-12-31' }],
  ['vendredi 31 décembre 2027', { day: '2027-12-31' }],
  ['1er févr. 2027', { day: '2027-02-01' }],
  ['٤ مارس ٢٠٢٧', { day: '2027-03-04' }],
  ['Fri, Dec 31, 2027', { day: '2027-12-31' }],
  ['31-Dec-27', { day: '2027-12-31' }],
  ['2027年3月4日(木) 8:30', { day: '2027-03-04', seconds: 30_600 }],
  ['２０２７／３／４', { day: '2027-03-04' }],
  ['2027년 3월 4일', { day: '2027-03-04' }],
  ['30.02.2027', undefined],
  ['1.2.26', undefined],
  ['Room 5 March 2027', undefined],
  ['Room 1', undefined],
  ['2027', undefined],
  ['8:30', { seconds: 30_600 }],
  ['5:15 PM', { seconds: 62_100 }],
  ['42:30:15', { seconds: 153_015 }],
  ['-0:30', { seconds: -1800 }],
  ['16:9', undefined],
  ['31.12.2027 17:00', { day: '2027-12-31', seconds: 61_200 }],
  ['2027-12-31T17:00:00', { day: '2027-12-31', seconds: 61_200 }],
])('%s is the moment %j', (text, moment) => expect(parseMoment(text)).toEqual(moment));

// The expected values come from the local getters of `Date`, so this holds in whatever time zone
// the tests run; far enough west, even the day is another.
test('a moment of another time zone is told in our own', () => {
  const here = new Date('2027-06-01T10:15:00+05:00');
  const seconds = here.getHours() * 3600 + here.getMinutes() * 60;
  expect(parseMoment('2027-06-01T10:15:00+05:00')).toEqual({ day: parseDay(here.toDateString()), seconds });
});

/**
 * Made here and not within a test, because the tables below need them while the module loads.
 */
const [german, american] = [customsOf('de-DE'), customsOf('en-US')];

test('countries have their customs', () => {
  expect(german).toEqual({ hasDecimalComma: true, isDayFirst: true });
  expect(american).toEqual({ hasDecimalComma: false, isDayFirst: false });
  expect(customsOf('en-IN')).toEqual({ hasDecimalComma: false, isDayFirst: true });
  // The country decides, not the language: English in Germany still has the decimal comma.
  expect(customsOf('en-DE')).toEqual({ hasDecimalComma: true, isDayFirst: true });
});

// A settled text must be unmistakable to `parseNumber`. So a German 1,200 loses its zeros, and
// 1,234 gains one: 1,2340 has four digits behind the comma, which can't be a group of thousands.
test.each<[string, { beside?: string[]; customs: Customs }, string]>([
  ['1.200', { customs: german }, '1200'],
  ['-1.200 €', { customs: german }, '-1200 €'],
  ['1.200 kg', { customs: german }, '1200 kg'],
  ['1,200', { customs: german }, '1,2'],
  ['1,234', { customs: german }, '1,2340'],
  ['7,50', { customs: german }, '7,50'],
  ['1.200', { customs: american }, '1.200'],
  ['1,200', { customs: american }, '1,200'],
  ['1.200', { customs: american, beside: ['Price', '7,50'] }, '1200'],
  ['1,200', { customs: german, beside: ['1,300'] }, '1,200'],
  ['3/4/2027', { customs: german }, '2027-04-03'],
  ['3/4/2027 17:00', { customs: german }, '2027-04-03 17:00'],
  ['3/4/2027', { customs: american }, '3/4/2027'],
  ['3/4/2027', { customs: american, beside: ['31/12/2027'] }, '2027-04-03'],
  ['3/4/2027', { customs: german, beside: ['12/31/2027'] }, '3/4/2027'],
  ['12.345.678', { customs: american }, '12.345.678'],
  ['192.168', { customs: american }, '192.168'],
])('%s with %j is kept as %s', (text, { beside = [], customs }, kept) =>
  expect(settleCell(text, { beside: () => beside, customs })).toBe(kept),
);

test.each([
  ['7.5', '7,5'],
  ['1.234', '1,234'],
  ['1,200', '1200'],
  ['$1,250.50', '$1250,50'],
  ['7,50 €', '7,50 €'],
  ['2027', '2027'],
  ['2027-12-31', '2027-12-31'],
  ['3/4/2027', '2027-03-04'],
])('%s is %s in Germany, and comes back as the same', (cell, written) => {
  expect(localCell(cell, german)).toBe(written);
  const settled = settleCell(written, { customs: german });
  // Compares what the texts mean, not how they are written: 1.234 goes out as 1,234 and comes back
  // as 1,2340.
  expect([parseNumber(settled), parseDay(settled)]).toEqual([parseNumber(cell), parseDay(cell)]);
});

test('cells tell each other how they are meant: those of a column first, then all that come with them', () => {
  const prices = [
    ['Tea', '7,50', '1.250'],
    ['Rent', '1.234', '2.500'],
    ['3/4/2027', '31/12/2027', '1.5'],
  ];
  // 7,50 turns 1.234 into 1234 within its column, while 1.5 keeps the points of the third. The
  // first column has no other day, so 31/12/2027 from the second decides there.
  expect(settleCells(prices, { customs: american })).toEqual([
    ['Tea', '7,50', '1.250'],
    ['Rent', '1234', '2.500'],
    ['2027-04-03', '31/12/2027', '1.5'],
  ]);
});

test('days in other digits tell each other what they mean; of one alone the day comes first', () => {
  const american = customsOf('en-US');
  const days = [['٣١/١٢/٢٠٢٦'], ['٠٣/٠٤/٢٠٢٧'], ['०५/०४/२०२७']];
  // The first cell is 31/12/2026, and no month is 31; so the others begin with the day too,
  // despite the American customs.
  expect(settleCells(days, { customs: american })).toEqual([['٣١/١٢/٢٠٢٦'], ['2027-04-03'], ['2027-04-05']]);
  // Each is settled alone here. Full-width digits keep to the customs of the country, unlike the
  // Arabic and Indian ones.
  const settled = ['٠٣/٠٤/٢٠٢٧', '३/४/२०२७', '３/４/２０２７'].map((day) => settleCell(day, { customs: american }));
  expect(settled).toEqual(['2027-04-03', '2027-04-03', '３/４/２０２７']);
});
