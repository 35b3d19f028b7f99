import { firstTextsOf } from './component-element.ts';

const start = /<component type="([^"]+)"[^<>]*><settings>/g;
const opening = '<property name="';
const end = '</property>';

/**
 * Leaves out of a stored text what a new component has anyway: that is most of it, and of the time that the browser takes to read it.
 * Properties are stored in the order of their first values; where others stand between them, the rest stays.
 */
export function withoutFirstValues(text: string, defaultsOf: (kind: string) => object | undefined): string {
  // A property in one tag has no end to go on from.
  if (text.includes('/>')) return text;
  let kept = '';
  let from = 0;
  for (const { 0: tag, 1: kind = '', index } of text.matchAll(start)) {
    let at = index + tag.length;
    let present: string | undefined;
    for (const [name, first] of firstTextsOf(defaultsOf(kind) ?? {})) {
      // `startsWith` takes six times as long in a long text.
      if (text.slice(at, at + first.length) === first) {
        kept += text.slice(from, at);
        at += first.length;
        from = at;
        present = undefined;
        continue;
      }
      present ??= nameAt(text, at);
      if (!present) break;
      if (name !== present) continue;
      const last = text.indexOf(end, at);
      if (last === -1) break;
      at = last + end.length;
      present = undefined;
    }
  }
  return kept + text.slice(from);
}

/** The name of the property that begins there; empty where the settings end. */
function nameAt(text: string, at: number): string {
  if (text[at + 1] === '/') return '';
  const from = at + opening.length;
  return text.slice(from, text.indexOf('"', from));
}
