/** Far more than any record has, and far less than what ends a function that calls itself. */
const deepestNesting = 64;

/** Whether a value from outside is only what JSON holds, and can be walked, compared and written. */
export function isPlainData(value: unknown, levels = deepestNesting): boolean {
  if (typeof value !== 'object' || value === null) return true;
  if (levels === 0 || ArrayBuffer.isView(value)) return false;
  return Object.values(value).every((item) => isPlainData(item, levels - 1));
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The records of a list; none of what is no list. */
export const recordsIn = (list: unknown): Record<string, unknown>[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** A text or a number as text; empty for anything else. */
export const scalarText = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');

/** Parses JSON; undefined for a text that is none. */
export function parsedJSON(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
