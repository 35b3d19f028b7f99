/*
 * Recalculates a whole sheet after one cell has changed and compares that with calling the same
 * formula functions on plain arrays. The sheet is a flat record from cell id to text, with numbers
 * in A to D and formulas in E to H.
 */
import { AVERAGE, MAX, ROUND, SUM } from '@formulajs/formulajs';
import { Calculation } from '#editor/powerups/spreadsheet/formulas/Calculation.ts';
import { type Benchmark, elapsed } from './benchmark.ts';

const rows = Array.from({ length: 1250 }, (_, index) => index + 1);
/**
 * Row 1 holds 1, 13, 0.25 and 1, so its formulas give 15.25, 3.8125, 13 and 3.8.
 */
const values = rows.map((row) => [row % 7, (row * 13) % 101, row / 4, row] as const);
const letters = ['A', 'B', 'C', 'D'];
const numbers = rows.flatMap((row, index) => letters.map((letter, at) => [`${letter}${row}`, String(values[index]?.[at])]));
const formulas = rows.flatMap((row) => [
  [`E${row}`, `=SUM(A${row}:D${row})`],
  [`F${row}`, `=AVERAGE(A${row}:D${row})`],
  [`G${row}`, `=MAX(A${row}:D${row})`],
  [`H${row}`, `=ROUND(F${row},1)`],
]);
const data: Record<string, string> = Object.fromEntries([...numbers, ...formulas]);
let typed = 0;

/** A sheet of 5,000 formulas after one key, against the same functions on lists of numbers. */
export default {
  limit: 15,
  ours: () => {
    // A new value each time, set before the clock starts.
    data.A1 = String(typed++);
    return elapsed(() => {
      const calculation = new Calculation(data);
      for (const [id = ''] of formulas) calculation.resultOf(id);
    });
  },
  bare: () =>
    elapsed(() => {
      for (const list of values) [SUM(list), AVERAGE(list), MAX(list), ROUND(AVERAGE(list), 1)];
    }),
} satisfies Benchmark;
