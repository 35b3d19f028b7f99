/** A number as it stands, also in a text; anything else gives the fallback. */
export function num(value: unknown, fallback: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : fallback;
}

/** The items of a list, which may also be stored as lines or with commas. */
export function listOf(value: unknown): string[] {
  if (Array.isArray(value)) return value.map((item) => (Array.isArray(item) ? item.join('|') : storedPropText(item)));
  if (typeof value !== 'string') return [];
  return value.split(value.includes('\n') ? '\n' : ',').flatMap((item) => item.trim() || []);
}

export const numsOf = (value: unknown): number[] =>
  (typeof value === 'string' ? value.split(/[\s,;]+/).filter(Boolean) : Array.isArray(value) ? value : []).map((item) => num(item, 0));

/** A table: rows of cells. It may also be stored as texts with a sign between their cells. */
export function rowsOf(value: unknown): string[][] {
  if (typeof value === 'string') return value.trim() ? value.split(/\r?\n/).map((row) => row.split('|').map((cell) => cell.trim())) : [];
  if (!Array.isArray(value)) return [];
  if (Array.isArray(value[0])) return value.map((row) => (Array.isArray(row) ? row.map(storedPropText) : rowCells(storedPropText(row))));
  return value.map((row) => rowCells(storedPropText(row)));
}

/** A middle dot or a bullet counts between spaces, where no "|" stands. */
export const rowCells = (row: string): string[] => row.split(row.includes('|') ? '|' : /\s[·•]\s/).map((cell) => cell.trim());

export const storedPropText = (value: unknown): string =>
  value === undefined || value === null ? '' : typeof value === 'object' ? JSON.stringify(value) : String(value);

/** Whether a text names a picture: by its address, or as the library of a project file does. */
export const isUrl = (text: string): boolean => address.test(text) || inLibrary.test(text);
const address = /^\s*(https?:\/\/|data:image\/|blob:|\/(?!\/))/i;
const inLibrary = /^(q[\da-f]{8}-[\da-f-]{27}(\.\w+)?|[\w-][\w.-]*\.(png|jpe?g|gif|webp|avif|svg))$/i;

/** The top of an axis that has room for a value, and its marks. */
export function valueTicks(value: number): { max: number; step: number; ticks: number[] } {
  const most = Math.max(0, num(value, 0)) || 1;
  const raw = most / 4;
  const magnitude = 10 ** Math.floor(Math.log10(raw));
  const step = magnitude * ([1, 2, 2.5, 5].find((factor) => raw / magnitude <= factor) ?? 10);
  const count = Math.ceil(most / step - 1e-9);
  const ticks = Array.from({ length: count + 1 }, (_, index) => Math.round(index * step * 1e6) / 1e6);
  return { max: count * step, step, ticks };
}

/** A number as an axis writes it, such as "1.5k". */
export const shortNumber = (value: number): string => short.format(value).toLowerCase();
const short = new Intl.NumberFormat('en', { notation: 'compact', maximumFractionDigits: 2 });
