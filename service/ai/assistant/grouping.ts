import type { z } from 'zod';
import { gathering, sorting } from '#contract/ai/hands.ts';

/** Of a board, as the window tells it. */
export interface Listed {
  readonly cid: string;
  readonly type: string;
  readonly label: string;
  readonly title?: string;
  readonly text?: string;
  readonly lines?: readonly { readonly text: string }[];
  /** The section in which it lies. */
  readonly section?: string;
}

/** What comes to lie together: a group for each topic. */
export interface Groups {
  readonly topics: readonly string[];
  /** Those of a wish to sort have a title. */
  readonly groups: readonly { readonly title?: string; readonly items: readonly string[] }[];
}

type Fill = <Answer>(shape: z.ZodType<Answer>, name: string, words: string, content: string) => Promise<Answer>;

/** So many things the model judges at a time, by so many characters of what they say. */
const [atOnce, longest] = [40, 60];

/** Those that a wish to arrange something can mean. */
export function meantBy(words: string, all: readonly Listed[]): readonly Listed[] {
  const sections = new Set(all.map(({ section }) => section));
  const things = /\b(?:sections?|frames?)\b/i.test(words) ? all : all.filter(({ cid }) => !sections.has(cid));
  const notes = /\b(?:notes?|stick(?:y|ies))\b/i.test(words) ? things.filter(({ type }) => /note/i.test(type)) : [];
  const meant = notes.length > 0 ? notes : things;
  // What lies in a section has its order.
  const loose = isSorting(words) && !/\b(?:all|every)\b/i.test(words) ? meant.filter(({ section }) => !section) : [];
  return loose.length > 1 ? loose : meant;
}

/** "By topic" makes several groups; otherwise the words name one. */
export async function groupsOf(fill: Fill, things: readonly Listed[], words: string): Promise<Groups> {
  const cids = new Map<string, string[]>();
  for (const thing of things) {
    const said = saidBy(thing).replace(/["\\]/g, "'").slice(0, longest).trim();
    if (said) cids.set(said, [...(cids.get(said) ?? []), thing.cid]);
  }
  const texts = [...cids.keys()];
  const found = new Map<string, string[]>();
  const add = (topic: string, text: string) => found.set(topic, [...(found.get(topic) ?? []), ...(cids.get(text) ?? [])]);
  let named = '';
  for (let start = 0; start < texts.length; start += atOnce) {
    const some = texts.slice(start, start + atOnce);
    const content = some.join('\n');
    if (isSorting(words)) {
      const { notes } = await fill(sorting(some), 'sorting', words, content);
      for (const text of some) add(String(notes[text]).trim().toLowerCase(), text);
    } else {
      const { about, notes } = await fill(gathering(some), 'gathering', words, content);
      named ||= about;
      for (const text of some) if (notes[text]) add(named, text);
    }
  }
  const isTitled = isSorting(words) && found.size > 1;
  const titleOf = (topic: string) => `${topic.charAt(0).toUpperCase()}${topic.slice(1)}`;
  const groups = Array.from(found, ([topic, items]) => ({ ...(isTitled && { title: titleOf(topic) }), items }));
  return { topics: found.size > 0 ? [...found.keys()] : [named], groups };
}

/** What lies in different sections stays there: the same topics for each of them. */
export function bySection(groups: Groups['groups'], things: readonly Listed[]): Groups['groups'][] {
  const sectionOf = new Map(things.map(({ cid, section = '' }) => [cid, section]));
  const sections = [...new Set(groups.flatMap(({ items }) => items.map((cid) => sectionOf.get(cid))))];
  return sections.map((section) =>
    groups
      .map((group) => ({ ...group, items: group.items.filter((cid) => sectionOf.get(cid) === section) }))
      .filter(({ items }) => items.length > 0),
  );
}

export const saidBy = ({ title, text, lines = [] }: Listed): string =>
  (text || lines.map((line) => line.text).join(' / ') || title || '').replace(/\s+/g, ' ');

/** More than one topic is meant. */
export const isSorting = (words: string): boolean =>
  !/\babout\b/i.test(words) &&
  /\b(?:sort\w*|tidy|clean|cluster\w*|order|organi[sz]e|arrange|topics?|themes?|groups|categor\w+|by|each)\b/i.test(words);
