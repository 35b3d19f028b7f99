import fuzzysort from 'fuzzysort';

/** What a picture is called. */
interface Named {
  readonly l: string | null;
  readonly tags?: string | null;
}

/** Words that many names have, and that tell none from another. */
const everywhere = new Set('amazon aws azure google cloud gcp microsoft oracle cisco the a an of for and service services icon'.split(' '));

/**
 * The picture that fits a text best, such as the name of a service; none for a text that names nothing. The same for shapes of a diagram, and
 * for the icons of mind maps and journeys.
 */
export function matchArtwork<Entry extends Named>(text: string, entries: readonly Entry[]): Entry | undefined {
  const wanted = wordsOf(text);
  if (wanted.length === 0) return undefined;
  let best: { entry: Entry; score: number } | undefined;
  for (const entry of entries) {
    const [label = [], ...tags] = namesOf(entry);
    const score = Math.max(likeness(wanted, label), ...tags.map((tag) => 0.95 * likeness(wanted, tag)));
    if (score > (best?.score ?? 0.5)) best = { entry, score };
  }
  if (best) return best.entry;
  // A word may be written together, or be cut short.
  const [found] = fuzzysort.go(wanted.join(''), entries, { key: ({ l }) => (l ?? '').replaceAll(/[-_. ]/g, ''), threshold: 0.7, limit: 1 });
  return wanted.join('').length > 2 ? found?.obj : undefined;
}

const known = new WeakMap<Named, readonly (readonly string[])[]>();

/** The words of its label, then those of each tag. */
function namesOf(entry: Named): readonly (readonly string[])[] {
  const names = known.get(entry) ?? [entry.l ?? '', ...(entry.tags?.split(', ') ?? [])].map(wordsOf);
  known.set(entry, names);
  return names;
}

/** How much two names share, from 0 to 1. What the text says besides counts less than what the name of the picture has besides. */
function likeness(wanted: readonly string[], name: readonly string[]): number {
  let shared = 0;
  for (const word of name) if (wanted.includes(word)) shared++;
  return shared === 0 ? 0 : shared / (shared + 0.3 * (wanted.length - shared) + 0.6 * (name.length - shared));
}

function wordsOf(text: string): string[] {
  const words = text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];
  return [...new Set(words.filter((word) => !everywhere.has(word)).map((word) => (word.length > 3 ? word.replace(/(?<!s)s$/, '') : word)))];
}
