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

/** The first function that a formula calls and no sheet has. */
export const unknownFunction = (cell: string): string | undefined =>
  cell.startsWith('=')
    ? Array.from(cell.replaceAll(/"[^"]*"/g, '').matchAll(/([A-Z][A-Z0-9.]*)\s*\(/gi), ([, name = '']) => name.toUpperCase()).find(
        (name) => !formulaFunctions.some((each) => each === name),
      )
    : undefined;
