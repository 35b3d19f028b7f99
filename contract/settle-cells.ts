import { type Customs, customsOf } from './locale.ts';
import { parseMoment, readFigures } from './moments.ts';
import { latinDigits, readDigits } from './numbers.ts';

/** What tells how cells are meant that could be read in two ways, where they don't tell each other. */
export interface Surroundings {
  /** What is known of where they come from. */
  readonly source?: Partial<Customs>;
  /** What stands already in the column that the cells of this column come to. */
  readonly beside?: (column: number) => readonly unknown[];
  /** Holds where nothing else tells; by default those of the user's country. */
  readonly customs?: Partial<Customs>;
}

type Custom = keyof Customs;
type Evidence = Partial<Record<Custom, boolean | 'both'>>;

/**
 * Cells from the keyboard, the clipboard or a file, so that `parseNumber` and `parseMoment` read them as they are meant. What reads in one
 * way stays as it was written; 1.200 from Germany becomes 1200 and 3/4/2027 from France 2027-04-03.
 */
export function settleCells(rows: readonly (readonly string[])[], { source = {}, beside, customs }: Surroundings = {}): string[][] {
  const usual = { ...customsOf(), ...customs };
  let all: Evidence | undefined;
  const witnesses: readonly ((column: number) => Evidence)[] = [
    (column) => evidenceIn(rows.flatMap((row) => row[column] ?? [])),
    () => (all ??= evidenceIn(rows.flat())),
    () => source,
    (column) => customsIn((beside?.(column) ?? []).filter((cell) => typeof cell === 'string')),
  ];
  const decide = (custom: Custom, column: number): boolean => {
    for (const ask of witnesses) {
      const { [custom]: told } = ask(column);
      if (typeof told === 'boolean') return told;
    }
    return usual[custom];
  };
  const decided = new Map<string, boolean>();
  const means = (custom: Custom, column: number): boolean => {
    const key = `${custom} ${column}`;
    const known = decided.get(key) ?? decide(custom, column);
    decided.set(key, known);
    return known;
  };
  return rows.map((row) => row.map((cell, column) => settle(cell, (custom) => means(custom, column))));
}

/** The same for one cell alone. */
export const settleCell = (text: string, around?: Surroundings): string => settleCells([[text]], around)[0]?.[0] ?? text;

/** A settled cell as people of the user's country write and read it: 7.5 is 7,5 in Germany. The other way round it comes back by `settleCell`. */
export function localCell(cell: string, { hasDecimalComma, isDayFirst } = customsOf()): string {
  if (isDayFirst && isOpenDay(cell)) return (parseMoment(cell)?.day ?? cell) + (clock.exec(latinDigits(cell))?.[0] ?? '');
  const { before, digits, behind } = partsOf(cell);
  const { plain, decimal, isOpen } = readDigits(digits) ?? {};
  const own = hasDecimalComma ? ',' : '.';
  if (!plain || (isOpen ? !hasDecimalComma : !decimal || decimal === own)) return cell;
  return before + plain.replace('.', own) + behind;
}

/** A number with what stands around it: a currency, or a unit behind it. */
const amount =
  /^(\s*[+\-−(]?\s*(?:[A-Z]{0,3}\p{Sc}|[A-Z]{3}|kr\.?|Rs\.?|Rp|RM)?\s*[+\-−]?)((?:\d[\d.,'’\s]*)?[.,]?\d)(\s*(?:%|[A-Z]{0,3}\p{Sc}|\p{L}[\p{L}\d./²³]{0,11})?\)?\s*)$/u;

/** A long text is words. */
function partsOf(cell: string): { readonly before: string; readonly digits: string; readonly behind: string } {
  const [, before = '', digits = '', behind = ''] = cell.length > 80 ? [] : (amount.exec(cell) ?? []);
  return { before, digits, behind };
}

function settle(cell: string, means: (custom: Custom) => boolean): string {
  const { before, digits, behind } = partsOf(cell);
  if (readDigits(digits)?.isOpen) {
    if (!means('hasDecimalComma')) return cell;
    // Of 1,200 and 1,234 come 1,2 and 1,2340, which are decimals to everybody.
    const plain = digits.endsWith('0') ? digits.replace(/,?0+$/, '') : `${digits}0`;
    const sum = before + (digits.includes(',') ? plain : digits.replace('.', '')) + behind;
    return sum.includes('(') ? sum.replace('(', '-').replace(')', '') : sum;
  }
  if (!isOpenDay(cell) || !means('isDayFirst')) return cell;
  const { day = cell } = parseMoment(cell, true) ?? {};
  return day + (clock.exec(latinDigits(cell))?.[0] ?? '');
}

/** Whoever writes these names the day first, from Cairo to Bangkok. Wide digits, of Japan, are none of them. */
const nativeDigit = /(?![\d\uff10-\uff19])\p{Nd}/u;

const clock = /,?\s+\d{1,2}:.*$/;
function figuresOf(cell: string): ReturnType<typeof readFigures> {
  const plain = cell.length < 80 ? latinDigits(cell) : '';
  return /^\s*\d{1,2}[/-]/.test(plain) ? readFigures(plain.trim().replace(clock, '')) : undefined;
}

function isOpenDay(cell: string): boolean {
  const figures = figuresOf(cell);
  return figures !== undefined && figures.first <= 12 && figures.second <= 12 && figures.first !== figures.second;
}

/** How settled cells are written, as far as they tell: whoever goes on with one means it as it was. */
export function customsIn(cells: readonly string[]): Partial<Customs> {
  const told = Object.entries(evidenceIn(cells, true)).filter((entry) => typeof entry[1] === 'boolean');
  return Object.fromEntries(told);
}

/** What cells say about the others. Of those that are `settled` also the open ones do: they are meant as everybody reads them. */
function evidenceIn(cells: readonly string[], isSettled = false): Evidence {
  const evidence: Evidence = {};
  const add = (custom: Custom, told: boolean) => {
    evidence[custom] = evidence[custom] === undefined || evidence[custom] === told ? told : 'both';
  };
  for (const cell of cells) {
    const { decimal, isOpen } = readDigits(partsOf(cell).digits) ?? {};
    if (decimal || (isOpen && isSettled)) add('hasDecimalComma', decimal === ',');
    const { first = 0, second = 0 } = figuresOf(cell) ?? {};
    const isNative = !isSettled && isOpenDay(cell) && nativeDigit.test(cell);
    if (first > 12 || second > 12 || isNative || (isSettled && isOpenDay(cell))) add('isDayFirst', first > 12 || isNative);
  }
  return evidence;
}
