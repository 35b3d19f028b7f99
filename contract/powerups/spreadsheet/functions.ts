/** What a formula may call, in the order in which the AI hears of it. */
export const formulaFunctions = [
  ...['SUM', 'AVERAGE', 'MAX', 'MIN', 'COUNT', 'COUNTA', 'IF', 'SUMIF', 'COUNTIF', 'AND', 'OR', 'NOT'],
  ...['ABS', 'ROUND', 'CEILING', 'FLOOR', 'SQRT', 'POWER', 'MOD', 'INT', 'TODAY', 'NOW', 'YEAR', 'MONTH', 'DAY'],
  ...['LEFT', 'RIGHT', 'MID', 'LEN', 'UPPER', 'LOWER', 'CONCATENATE', 'TRIM'],
] as const;
