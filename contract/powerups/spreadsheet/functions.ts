/** What a formula may call, in the order in which the AI hears of it. */
export const formulaFunctions = [
  'SUM',
  'AVERAGE',
  'MAX',
  'MIN',
  'COUNT',
  'COUNTA',
  'IF',
  'SUMIF',
  'COUNTIF',
  'AND',
  'OR',
  'NOT',
  'ABS',
  'ROUND',
  'CEILING',
  'FLOOR',
  'SQRT',
  'POWER',
  'MOD',
  'INT',
  'TODAY',
  'NOW',
  'YEAR',
  'MONTH',
  'DAY',
  'LEFT',
  'RIGHT',
  'MID',
  'LEN',
  'UPPER',
  'LOWER',
  'CONCATENATE',
  'TRIM',
] as const;

/** What formulas can call besides, as workbooks do. The entry of a formula does not offer these. */
export const otherFunctions = [
  'SUMIFS',
  'COUNTIFS',
  'AVERAGEIF',
  'AVERAGEIFS',
  'MAXIFS',
  'MINIFS',
  'SUMPRODUCT',
  'COUNTBLANK',
  'MEDIAN',
  'LARGE',
  'SMALL',
  'RANK',
  'STDEV',
  'VLOOKUP',
  'HLOOKUP',
  'XLOOKUP',
  'INDEX',
  'MATCH',
  'IFERROR',
  'IFS',
  'SWITCH',
  'ISBLANK',
  'ISNUMBER',
  'ROUNDUP',
  'ROUNDDOWN',
  'DATE',
  'DAYS',
  'WEEKDAY',
  'EDATE',
  'EOMONTH',
  'WORKDAY',
  'NETWORKDAYS',
  'TEXT',
  'TEXTJOIN',
  'SUBSTITUTE',
  'FIND',
  'SEARCH',
  'PROPER',
  'PMT',
] as const;

/** What a model cannot know of formulas: other programs scale a percentage. */
export const percentRule =
  'Percentages are not scaled: a cell that shows 19% counts as 19, so write "=B2*C1/100", and "=B2/B9*100" for a share with the format percentage.';

const known: ReadonlySet<string> = new Set([...formulaFunctions, ...otherFunctions]);

/** The first function that a formula calls and no sheet has. */
export const unknownFunction = (cell: string): string | undefined =>
  cell.startsWith('=')
    ? Array.from(cell.replaceAll(/"[^"]*"/g, '').matchAll(/(?<![A-Z0-9.])([A-Z][A-Z0-9.]*)\s*\(/gi), ([, name = '']) =>
        name.toUpperCase(),
      ).find((name) => !known.has(name))
    : undefined;
