import type { SelectedComponent } from './assistant.ts';
import { type ThingName, thingNames, thingOf } from './things.ts';

/**
 * What somebody asks for who begins with its name, as all cards and examples do: "Packing checklist for a hike" is a checklist. Nothing where
 * the words begin otherwise, or where something else is asked for besides; then a model has to read them.
 */
export function thingNamedIn(words: string): ThingName | undefined {
  const wish = withoutAsking(words);
  const [begun] = beginnings.find(([, beginning]) => beginning.test(wish)) ?? [];
  if (begun) return begun;
  const [head = ''] =
    /^[^,.:;!?\n]*?(?=\s+(?:of|for|about|with|without|that|from|to|in|on|around|as|showing|comparing|by)\b|[,.:;!?\n]|$)/i.exec(wish) ?? [];
  if (notNew.test(head) || head.split(/\s+/).length > 5) return undefined;
  const [name] = names.find(([, called]) => ` ${head.toLowerCase()}`.endsWith(` ${called}`)) ?? [];
  if (!name || alsoWanted.test(wish.slice(head.length))) return undefined;
  return name === 'map' && /\b(?:colou?red|countries|regions|states|provinces|districts)\b/i.test(wish) ? 'regionmap' : name;
}

/**
 * "Add a branch about honey", "fill this section with ideas": nobody has to ask a model whether that goes to what is selected. A table or
 * another diagram may stand by itself, and notes belong where there are notes.
 */
export function addsTo(selected: readonly SelectedComponent[], words: string): boolean {
  const [adds] = /^\s*(?:please\s+)?(?:add|insert|fill)\b/i.exec(words) ?? [];
  if (!adds || selected.length === 0) return false;
  const thing = thingNamedIn(words.slice(adds.length));
  return !thing || (thing === 'notes' && selected.some(({ componentType }) => /Note|Section/.test(componentType)));
}

/** "Image of a lighthouse", where somebody has written "Create image of a lighthouse". */
export const withoutAsking = (words: string): string =>
  words
    .trim()
    .replace(/^generate new:\s*/i, '')
    .replace(asking, '');

/** "Add a table" wants a new one, "Add a row" is told apart by its name, and "Write down the result" has no amount. */
const amount = String.raw`(?:an?|one|two|three|four|five|six|seven|eight|nine|ten|twelve|\d+|some|a few|several)\b`;
const asking = new RegExp(
  String.raw`^(?:(?:please|can you|could you|make|create|draw|build|generate|design(?=\s+(?:me|us|an?)\b)|(?:add|write|put)(?=\s+(?:me\s+|us\s+)?${amount})|give|me|us|i need|we need|i want|we want|an?|one|new)\s+)*`,
  'i',
);

/** What is there already is meant, or nothing is to be made. */
const notNew =
  /^(?:the|this|that|these|those|my|our|your|its?|add|arrange|ask|change|check|close|compare|convert|copy|delete|describe|edit|explain|export|extend|find|fix|group|hide|how|improve|import|is|are|link|list all|lock|move|open|print|put|read|remove|rename|resize|review|rewrite|save|search|send|share|shorten|show|sort|split|summari[sz]e|tell|translate|turn|update|use|what|when|where|which|who|why|write)\b/i;

const beginnings: readonly (readonly [ThingName, RegExp])[] = [
  ['notes', /^brainstorm\b/i],
  ['ideas', /^list\b.*\bvot(?:e|ed|ing)\b/is],
];

const names = thingNames
  .flatMap((name) => [thingOf(name).label.toLowerCase(), ...(thingOf(name).called ?? [])].map((called) => [name, called] as const))
  .toSorted(([, one], [, other]) => other.length - one.length);

/** "… and a table of the costs" */
const alsoWanted = new RegExp(
  `\\b(?:and|plus|then)\\s+(?:an?|one|another)\\s+(?:\\w+\\s+)?(?:${names.map(([, called]) => called.replace(/\W/g, '.')).join('|')})\\s+(?:of|for|about)\\b`,
  'i',
);
