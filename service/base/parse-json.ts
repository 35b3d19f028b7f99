import { Refusal } from '../Refusal.ts';

/** A text of many megabytes is read at once; as many small values take minutes and gigabytes. */
const mostValues = 500_000;

/** `JSON.parse` for what people send. */
export function parseJSON(text: string): unknown {
  let values = 0;
  for (let at = 0; at < text.length; at++) {
    const character = text[at];
    if (character === '"') {
      at = endOfString(text, at);
      if (at < 0) break;
    } else if ((character === ',' || character === '[' || character === '{') && ++values > mostValues)
      throw new Refusal('This request holds too many values.', 413);
  }
  return JSON.parse(text);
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
