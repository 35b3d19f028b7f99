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

/** A text of many megabytes is read at once; as many small values take minutes and gigabytes. */
export const mostValues = 500_000;

/** How many values a JSON text holds, also a URI-encoded one. Beyond `most` nobody counts on. */
export function countValues(json: string, most = mostValues): number {
  let values = 0;
  for (let at = 0; at < json.length && values <= most; at++) {
    const character = json[at];
    if (character === '"') {
      at = endOfString(json, at);
      if (at < 0) break;
    } else if (character === ',' || character === '[' || character === '{' || (character === '%' && beginsEncoded(json, at))) values++;
  }
  return values;
}

/** Whether "%2C", "%5B" or "%7B" stands there, in any letters. */
function beginsEncoded(text: string, at: number): boolean {
  const [first, second = ''] = [text[at + 1], text[at + 2]];
  return first === '2' ? second === 'C' || second === 'c' : (first === '5' || first === '7') && (second === 'B' || second === 'b');
}

/** The index of the closing quote; -1 if there is none. */
function endOfString(text: string, start: number): number {
  for (let end = text.indexOf('"', start + 1); end > 0; end = text.indexOf('"', end + 1)) {
    let first = end;
    while (text[first - 1] === '\\') first--;
    if ((end - first) % 2 === 0) return end;
  }
  return -1;
}
