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
  const kinds = new Map<string, FirstValues>();
  let kept = '';
  let from = 0;
  for (const { 0: tag, 1: kind = '', index } of text.matchAll(start)) {
    const firsts = kinds.get(kind) ?? new FirstValues(defaultsOf(kind) ?? {});
    kinds.set(kind, firsts);
    const { names } = firsts;
    let at = index + tag.length;
    let present: string | undefined;
    for (let next = 0; next < names.length; ) {
      const run = firsts.runAt(text, at, next);
      if (run) {
        kept += text.slice(from, at);
        at += run.text.length;
        from = at;
        next = run.next;
        present = undefined;
        continue;
      }
      present ??= nameAt(text, at);
      if (!present) break;
      if (names[next++] !== present) continue;
      const last = text.indexOf(end, at);
      if (last === -1) break;
      at = last + end.length;
      present = undefined;
    }
  }
  return kept + text.slice(from);
}

/** First values that follow each other in a text, and the number of the one behind them. */
interface Run {
  readonly text: string;
  readonly next: number;
}

/** The first values of a kind, in their order. */
class FirstValues {
  readonly names: readonly string[];
  private readonly texts: readonly string[];
  /**
   * What was found last, by the number of the first of them: most components of a kind have the same. A piece of the text for each value of
   * tens of thousands of components would be most of what the browser has to clear away.
   */
  private readonly runs: Run[] = [];

  constructor(defaults: object) {
    const texts = firstTextsOf(defaults);
    this.names = [...texts.keys()];
    this.texts = [...texts.values()];
  }

  /** Those that stand at a place of the text, from this number on. */
  runAt(text: string, at: number, first: number): Run | undefined {
    const { texts, runs } = this;
    const known = runs[first];
    // `startsWith` takes six times as long in a long text.
    const isNext = (part: string, place: number) => text.slice(place, place + part.length) === part;
    if (known && isNext(known.text, at)) return known;
    let [next, last] = [first, at];
    for (let part = texts[next]; part !== undefined && isNext(part, last); part = texts[next]) {
      last += part.length;
      next++;
    }
    if (next === first) return undefined;
    runs[first] = { text: text.slice(at, last), next };
    return runs[first];
  }
}

/** The name of the property that begins there; empty where the settings end. */
function nameAt(text: string, at: number): string {
  if (text[at + 1] === '/') return '';
  const from = at + opening.length;
  return text.slice(from, text.indexOf('"', from));
}
