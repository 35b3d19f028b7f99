/*
 * Checks what formulas come to and how a typed formula is rewritten before it is kept. In the
 * larger tables a formula goes into the free cell Z9 beside fixed cells, a new Calculation works
 * it out, and sheetValueText turns the result into the text compared, so errors and dates are
 * expected as strings. The table of decimal fractions compares raw values instead. The last tests
 * build long chains and circles of cells, where the amount of work and the depth matter as much as
 * the result.
 */
import { expect, test } from 'vitest';
import { otherFunctions } from '#contract/powerups/spreadsheet/functions.ts';
import { Calculation } from './Calculation.ts';
import { settleFormula } from './settle-formula.ts';
import { sheetValueText } from './values.ts';

/**
 * Z9 has to stay free here, since the formula under test is spread in after these cells. C2 and C3
 * name each other and form the circle, while C4 only passes on the error of C1. A7 holds an empty
 * text, whereas D2, D4 and D5 don't exist at all; both kinds have to count as empty.
 */
const data = {
  A1: '5',
  A2: '-2',
  A3: '12 apples',
  A4: '1,234',
  A5: '$1,200',
  A6: 'abc',
  A7: '',
  A8: '50%',
  D1: 'x',
  D3: 'y',
  E1: '10',
  E2: '20',
  E3: '30',
  E4: '40',
  E5: '50',
  F1: '2024-01-05',
  F2: '05/03/2024',
  AA50000: '3',
  B1: '=A1*2',
  B2: '=B1&"x"',
  B3: 'Pear',
  B4: 'apple',
  C1: '=0/0',
  C2: '=C3+1',
  C3: '=C2',
  C4: '=C1',
};

/** Cell F2 has a date in which the day comes first. */
const formats = { cellFormats: { F2: 'date' }, cellFormatOptions: { F2: { format: 'DD/MM/YYYY' } } } as const;

// Some results hang on a rule: powers group from the right, so 2**3**2 is 2**9 = 512, and a
// remainder keeps the sign of its left side. F2-F1 is 60 only if F2 is read as 5 March: 26 + 29 +
// 5 days. With "<>x" the missing D2, D4 and D5 match as well, hence 20 + 30 + 40 + 50 = 140.
test.each([
  ['=A1-A2', '7'],
  ['=5--2', '7'],
  ['=2**3**2', '512'],
  ['=2^3', '8'],
  ['=-7%3', '-1'],
  ['=010+1', '11'],
  ['=1+2*3', '7'],
  ['=(1+2)*3', '9'],
  ['=10-2-3', '5'],
  ['=A3+A4', '1246'],
  ['=A5*2', '2400'],
  ['=A6+A7+1', '1'],
  ['=A7', '0'],
  ['=IF(A1>4,A7,1)', '0'],
  ['=A7&"x"', 'x'],
  ['=AND(A7=0,A7="",A7<A1)', 'TRUE'],
  ['=POWER(5,A7)', '1'],
  ['=A3="12 pears"', 'FALSE'],
  ['=A3<>"12 APPLES"', 'FALSE'],
  ['=AND(A3=12,A8="50 %")', 'TRUE'],
  ['=AND("10:30"<"10:45","9:30"<"10:30")', 'TRUE'],
  ['=a1+A$1+$A$1', '15'],
  ['=A1>4', 'TRUE'],
  ['="a"="A"', 'TRUE'],
  ['=“total”', 'total'],
  ['=SUM(A1:A3)+B1', '25'],
  ['=SUM(A1:A3', '15'],
  ['=SUM(A1,,A2)', '3'],
  ['=AVERAGE(A1:A2)', '1.5'],
  ['=MAX(A1:A4)-MIN(A1:A4)', '1236'],
  ['=COUNT(A1:A8)', '6'],
  ['=COUNTA(A1:B8)', '11'],
  ['=IF(A1>A2,"more",C1)', 'more'],
  ['=SUMIF(A1:A3,">4")', '17'],
  ['=SUMIF(B3:B4,"APPLE",A1:A2)', '-2'],
  ['=COUNTIF(B3:B4,"<>apple")', '1'],
  ['=COUNTIF(A1:A3,>4)', '2'],
  ['=COUNTIF(B3:B4,<>apple)', '1'],
  ["=IF(A1>4,'more',less)", 'more'],
  ['=UPPER(abc)', 'ABC'],
  ['=AND(A1>1,OR(A2>0,NOT(A2>0)))', 'TRUE'],
  ['=ROUND(2.345,2)+CEILING(1.2,1)+FLOOR(1.8,1)', '5.35'],
  ['=SQRT(-1)', '#NUM!'],
  ['=YEAR("2024-01-05")*100+MONTH("2024-01-05")', '202401'],
  ['=LEFT(B2,2)&LEN(B2)&MID("abcd",2,2)&RIGHT("abcd",1)', '103bcd'],
  ['=1/0', 'Infinity'],
  // Empty cells count where they match.
  ['=COUNTIF(D1:D5,"<>x")', '4'],
  ['=COUNTIF(D1:D5,"")', '3'],
  ['=SUMIF(D1:D5,"<>x",E1:E5)', '140'],
  ['=SUMIF(D1:D5,"y",E1)', '30'],
  ['=SUM(AA1:XFD50000)', '3'],
  ['=F1+30', '2024-02-04'],
  ['=F2-F1', '60'],
  ['=IF(F1<F2,"late","")', 'late'],
  ['=MAX(F1:F2)', '2024-03-05'],
  ['=COUNTIF(F1:F2,">2024-02-01")', '1'],
  ['=MONTH(F2)', '3'],
  ['=F1-9^9', '#VALUE!'],
  ['=C1+1', '#DIV/0!'],
  ['=C4', '#DIV/0!'],
  ['=C2', '#CIRCLE!'],
  ['=1+', '#ERROR!'],
  ['=SUM(#REF!)', '#REF!'],
  ['=FOO(1)', '#NAME?'],
])('%s is %s', (formula, result) => expect(sheetValueText(new Calculation({ ...data, Z9: formula }, formats).resultOf('Z9'))).toBe(result));

/**
 * No formats are passed with these cells, so days with dots and decimal commas must be understood
 * from the text alone. D3 subtracts two missing cells and stands for a row whose times are still
 * to come.
 */
const timeSheet = {
  A1: '31.12.2026',
  A2: '01.01.2027',
  B1: '8:30',
  B2: '22:00',
  B3: '0:00',
  C1: '17:00',
  C2: '6:00',
  D1: '=C1-B1',
  D2: '=MOD(C2-B2,1)',
  D3: '=C3-C4',
  E1: '7,50',
  E2: '1.234,56 €',
  E3: '5,5 kg',
  E4: '31.12.2026',
  E5: '8:30',
  E6: '50%',
};

// A sum of times may pass 24 hours: 16:30 twice and 8:30 make 41:30. As a number a time is a part
// of a day, so 16:30 * 24 * 7.5 is 123.75. SUM(E1:E6) leaves out the day and the time: 7.5 +
// 1234.56 + 5.5 + 50 = 1297.56.
test.each([
  ['=D1', '8:30'],
  ['=D2', '8:00'],
  ['=SUM(D1:D3)', '16:30'],
  ['=SUM(D1:D3)*24*E1', '123.75'],
  ['=SUM(D1:D2,D1:D2,D1)', '41:30'],
  ['=AVERAGE(D1:D2)', '8:15'],
  ['=MAX(B1:C2)', '22:00'],
  ['=B1-C1', '-8:30'],
  ['=ABS(B1-C1)', '8:30'],
  ['=D1+"0:45"', '9:15'],
  ['=IF(D1>"8:00","long","short")', 'long'],
  ['=COUNTIF(D1:D2,">8:15")', '1'],
  ['=IF(B3,1,2)', '2'],
  ['=A2-A1', '1'],
  ['=A1+B2', '2026-12-31 22:00'],
  ['=A1+1', '2027-01-01'],
  ['=(A2+C2)-(A1+B2)', '8:00'],
  ['=MAX(A1:A2)', '2027-01-01'],
  ['=YEAR(A1)', '2026'],
  ['=SUM(A1:A2)', '0'],
  ['=SUM(E1:E6)', '1297.56'],
  ['=E1*2', '15'],
  ['=E6*2', '100'],
  ['=E1=7.5', 'TRUE'],
  ['=COUNT(E1:E6)', '6'],
])('with prices, days and times %s is %s', (formula, result) =>
  expect(sheetValueText(new Calculation({ ...timeSheet, Z9: formula }).resultOf('Z9'))).toBe(result),
);

/**
 * E1 takes Infinity from Infinity, which is no number, and IFERROR has to replace that too.
 */
const orders = {
  A1: 'Apples',
  A2: 'Pears',
  A3: 'Apples',
  B1: '7,50',
  B2: '2',
  B3: '1.5',
  C1: '2026-03-04',
  C2: '31.03.2026',
  C3: '2026-04-01',
  D1: '8:30',
  D2: '0:45',
  E1: '=1/0-1/0',
};

// COUNTIFS with two "<>" criteria gives 4: rows 1 and 3 match, and so do the empty rows 4 and 5.
// With "<5" the empty rows don't match, which leaves only the 1.5 in B3.
test.each([
  ['=VLOOKUP("Pears",A1:B3,2,FALSE)', '2'],
  ['=VLOOKUP("Plums",A1:B3,2,FALSE)', '#N/A'],
  ['=IFERROR(VLOOKUP("Plums",A1:B3,2,FALSE),"none")', 'none'],
  ['=IFERROR(E1,0)', '0'],
  ['=SUMIFS(B1:B3,A1:A3,"Apples",C1:C3,"<2026-04-01")', '7.5'],
  ['=SUMIFS(B1:B50000,A1:A50000,"Apples")', '9'],
  ['=COUNTIFS(A1:A5,"<>Pears",B1:B5,"<5")', '1'],
  ['=COUNTIFS(A1:A5,"<>Pears",C1:C5,"<>x")', '4'],
  ['=MAXIFS(C1:C3,A1:A3,"apples")', '2026-04-01'],
  ['=AVERAGEIFS(B1:B3,C1:C3,">=2026-03-31")', '1.75'],
  ['=MATCH("app*",A1:A3,0)&MATCH("PEARS",A1:A3,0)', '12'],
  ['=SUMPRODUCT((A1:A3="Apples")*B1:B3)', '9'],
  ['=SUMPRODUCT((MONTH(C1:C3)=3)*B1:B3)', '9.5'],
  ['=INDEX(C1:C3,MATCH("Pears",A1:A3,0))', '31.03.2026'],
  ['=XLOOKUP("pears",A1:A3,C1:C3)', '31.03.2026'],
  ['=XLOOKUP("Plums",A1:A3,C1:C3,"none")', 'none'],
  ['=XLOOKUP(8,B1:B3,A1:A3,,-1)', 'Apples'],
  ['=ROW()&ROW(B7)&COLUMN()&COLUMN(C1)', '97263'],
  ['=EDATE(C2,1)', '2026-04-30'],
  ['=WEEKDAY(C1,2)', '3'],
  ['=TIME(8,30,0)+D2', '9:15'],
  ['=ROUND(STDEV.S(B1:B3),4)', '3.3292'],
  ['=TEXT(1234.5,"#,##0.00")', '1,234.50'],
  ['=TEXT(C1,"dddd, d. mmm yy")&TEXT(D1," hh:mm")', 'Wednesday, 4. Mar 26 08:30'],
  ['=TEXT(C2,"TT.MM.JJJJ")', '31.03.2026'],
  ['=RANK(B2,B1:B3)', '2'],
  ['=REPT("a",9^9)', '#VALUE!'],
  ['=WORKDAY(C1,9^15)', '#NUM!'],
  ['=CONSTRUCTOR(1)', '#NAME?'],
])('what files bring is worked out, too: %s is %s', (formula, result) =>
  expect(sheetValueText(new Calculation({ ...orders, Z9: formula }).resultOf('Z9'))).toBe(result),
);

// A comma between digits is ambiguous: in SUM(1,2) it parts arguments, in B2*1,19 it is a decimal
// sign. A semicolon elsewhere in the call settles it for ROUND(B2*1,19;2). Quoted text must come
// through unchanged, even its wide digits.
test.each([
  ['=B2*1,19', '=B2*1.19'],
  ['=(B2+0,5)*2', '=(B2+0.5)*2'],
  ['=ROUND(B2*1,19;2)', '=ROUND(B2*1.19,2)'],
  ['=IF(A1>1,5;"1,5; or";0)', '=IF(A1>1.5,"1,5; or",0)'],
  ['=SUM(1,2)*1,5', '=SUM(1,2)*1.5'],
  ['=SUM(A1,2)', '=SUM(A1,2)'],
  ['=A1*1,200', '=A1*1200'],
  ['=A1*1.234,5', '=A1*1234.5'],
  ['=ROUND((B2+1,5)/3,2)', '=ROUND((B2+1.5)/3,2)'],
  ['=SUM(c:$D;7:7)', '=SUM(C$1:$D$50000,$A7:$ZZ7)'],
  ['=A1&"C:C"', '=A1&"C:C"'],
  ['=ＳＵＭ（Ｂ２：Ｂ３，１）&"１"', '=SUM(B2:B3,1)&"１"'],
])('a formula that is typed as %s is kept as %s', (typed, kept) => expect(settleFormula(typed)).toBe(kept));

// toBe allows no tolerance, so 0.1+0.2 must be exactly 0.3. The rounding may not be too coarse
// either: 1/3 keeps its full precision, and a millionth still counts beside a billion.
test.each([
  ['=ROUND(250.5*1.19,2)', 298.1],
  ['=IF(SUM(0.1,0.2)=0.3,"right","wrong")', 'right'],
  ['=1.1+2.2-3.3', 0],
  ['=SUM(1.1,2.2,-3.3)', 0],
  ['=1000.1-1000', 0.1],
  ['="Total: "&0.1+0.2', 'Total: 0.3'],
  ['=(1-1/3)*3', 2],
  ['=1/3', 1 / 3],
  ['=1000000000.123456-0.000001', 1_000_000_000.123455],
])('%s comes to %j, as on paper', (formula, result) => expect(new Calculation({ A1: formula }).resultOf('A1')).toBe(result));

test('a circle names its cells, whichever is asked first', () => {
  // Both questions go to the same calculation, so C3 is asked after C2 has already been answered.
  const calculation = new Calculation(data);
  for (const id of ['C2', 'C3'])
    expect(calculation.resultOf(id)).toMatchObject({ code: '#CIRCLE!', reason: expect.stringMatching(/C2.*C3|C3.*C2/) });
});

// Naming the neighbour twice would double the work with every cell if results weren't reused. Both
// directions are tried so that the order of the rows can't help.
test.each([
  ['down', 1, 5000],
  ['up', 5000, 1],
])('a column of 5,000 cells in which each takes its neighbour twice is worked out %s', (_, first, last) => {
  const by = Math.sign(last - first);
  // The first cell is given apart, which leaves 4,999 formulas. Going up, index 0 gives A4999 as
  // =A5000-A5000+1.
  const rows = Array.from({ length: 4999 }, (_, index): [string, string] => {
    const row = first + by * (index + 1);
    return [`A${row}`, `=A${row - by}-A${row - by}+1`];
  });
  // Any number less itself plus 1 is 1, so the end of the chain is 1 whatever its length.
  expect(new Calculation({ [`A${first}`]: '1', ...Object.fromEntries(rows) }).resultOf(`A${last}`)).toBe(1);
  // A circle at its far end reaches all of them.
  expect(new Calculation({ [`A${first}`]: `=A${first}`, ...Object.fromEntries(rows) }).resultOf(`A${last}`)).toMatchObject({
    code: '#CIRCLE!',
  });
});

test('a circle of 5,000 cells is told as one', () => {
  // The remainder closes the circle: A1 names A2, A4999 names A5000, and A5000 names A1 again.
  const cells = Array.from({ length: 5000 }, (_, index) => [`A${index + 1}`, `=A${((index + 1) % 5000) + 1}`]);
  expect(new Calculation(Object.fromEntries(cells)).resultOf('A1')).toMatchObject({ code: '#CIRCLE!' });
});

test.each(otherFunctions)('there is a function %s, as the AI is told', (name) => {
  // The arguments needn't suit the function: another error, such as #VALUE!, passes too, as only
  // an unknown name counts as a failure.
  expect(sheetValueText(new Calculation({ A1: `=${name}(1,2,3)` }).resultOf('A1'))).not.toBe('#NAME?');
});
