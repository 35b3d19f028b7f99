import { type Speech, type Token, tokensToFrames } from './screenplay.ts';
import { cutSceneNumber, type ReadScript, sceneHeading, transition, withoutReturns } from './script.ts';

/** The patterns of Fountain, for single lines without blanks around them. */
export const patterns = {
  sceneHeading,
  forcedSceneHeading: /^\.(?![.\s])./,
  transition,
  forcedTransition: /^>(?!.*<$)/,
  centered: /^>.*<$/,
  parenthetical: /^\((.*)\)$/,
  titleKey: /^(?:title|credit|authors?|source|notes|draft ?date|date|contact|copyright|revisions?|format):/i,
  /** Writers add some of their own. */
  anyKey: /^([A-Za-z][\w ]*):(.*)$/,
  /** Outlines, summaries and page breaks. They are no part of the story. */
  outline: /^(?:#|=(?!=)|={3,}$)/,
} as const;

/** Reads a screenplay in Fountain, a markup of plain text. */
export const readFountain: ReadScript = (text, { frameMode } = {}) => {
  const { rest: kept } = takeOut(withoutReturns(text), '/*', '*/');
  const { rest, taken: notes } = takeOut(kept, '[[', ']]', /\n[^\S\n]*\n/g);
  const lines = rest.split('\n');
  const metadata = parseTitlePage(lines);
  const tokens = tokenize(lines.slice(metadata.endLine));
  const frames = tokensToFrames(tokens, writeSpeech, frameMode);
  return { title: metadata.title || 'Untitled Script', metadata, frames, tokens, notes, warnings: [] };
};

const writeSpeech = ({ character, extension, dialogue }: Speech) => `${[character, extension].filter(Boolean).join(' ')}:\n${dialogue}`;

/**
 * Takes all that stands between two marks out of a text, with the line that it leaves empty. What `barrier` matches is never within.
 * Each mark is looked for only once, however many of the others there are.
 */
function takeOut(text: string, open: string, close: string, barrier?: RegExp): { rest: string; taken: string[] } {
  const [rest, taken]: [string[], string[]] = [[], []];
  let [done, end, wall] = [0, 0, barrier ? 0 : Number.POSITIVE_INFINITY];
  for (let start = text.indexOf(open); start >= 0; start = text.indexOf(open, Math.max(done, start + open.length))) {
    const from = start + open.length;
    if (end < from) end = text.indexOf(close, from);
    if (end < 0) break;
    if (barrier && wall < from) {
      barrier.lastIndex = from;
      wall = barrier.exec(text)?.index ?? Number.POSITIVE_INFINITY;
    }
    if (wall < end) continue;
    rest.push(text.slice(done, start));
    taken.push(text.slice(from, end).trim());
    done = end + close.length;
    const isOwnLine = (start === 0 || text[start - 1] === '\n') && text[done] === '\n';
    if (isOwnLine) done++;
  }
  return { rest: rest.join('') + text.slice(done), taken };
}

export interface TitlePage {
  title: string;
  /** The line in which the story begins. */
  endLine: number;
  [key: string]: unknown;
}

/** Reads the title page of a script, with its keys as they are written, in small letters. */
export function parseTitlePage(lines: readonly string[]): TitlePage {
  let index = lines.findIndex((line) => line.trim());
  const end = lines.findIndex((line, at) => at > index && !line.trim());
  const page = lines.slice(Math.max(index, 0), end < 0 ? lines.length : end);
  const isTitlePage = page.some((line) => patterns.titleKey.test(line)) && patterns.anyKey.test(page[0] ?? '');
  if (!isTitlePage) return { title: '', endLine: 0 };
  const values = new Map<string, string>();
  let key = '';
  for (; lines[index]?.trim(); index++) {
    const line = lines[index] ?? '';
    const [, name, value = ''] = patterns.anyKey.exec(line) ?? [];
    if (name) key = name.trim().toLowerCase();
    const text = stripFormatting((name ? value : line).trim());
    values.set(key, [values.get(key), text].filter(Boolean).join(' '));
  }
  return { ...Object.fromEntries(values), title: values.get('title') ?? '', endLine: index };
}

export function tokenize(lines: readonly string[]): Token[] {
  const tokens: Token[] = [];
  for (let index = 0; index < lines.length; ) {
    const line = lines[index]?.trim() ?? '';
    if (isCharacterLine(lines, index)) {
      const { token, nextIndex } = parseCharacterDialogue(line, lines, index);
      tokens.push({ ...token, character: stripFormatting(token.character), dialogue: stripFormatting(token.dialogue) });
      index = nextIndex;
      continue;
    }
    index++;
    if (!line || patterns.outline.test(line)) continue;
    if (isHeading(line)) tokens.push(headingOf(line));
    else if (isTransition(line)) tokens.push({ type: 'transition', text: line.replace(/^>\s*/, '') });
    else {
      const paragraph = [line];
      for (let next = lines[index]?.trim(); next && !isHeading(next); next = lines[++index]?.trim()) paragraph.push(next);
      tokens.push({ type: 'action', text: stripFormatting(paragraph.map(plainAction).join('\n')) });
    }
  }
  return tokens;
}

const isHeading = (line: string) => patterns.sceneHeading.test(line) || patterns.forcedSceneHeading.test(line);
const isTransition = (line: string) => patterns.transition.test(line) || patterns.forcedTransition.test(line);

/** Whether every reader takes a line for action, wherever it stands. The names of those who speak have no small letters. */
export function isPlainAction(line: string): boolean {
  const text = stripFormatting(line);
  return !text || (/[a-z]/.test(text.split('(')[0] ?? '') && !/^[!.>~=#@]|TO:$/.test(text) && !isHeading(text));
}

function headingOf(line: string): Token {
  const { title, sceneNumber } = cutSceneNumber(line);
  return { type: 'heading', text: stripFormatting(title.replace(/^\./, '')), sceneNumber };
}

/** A line without what marks it as action, as centered or as a song. */
const plainAction = (line: string) => (patterns.centered.test(line) ? line.slice(1, -1).trim() : line.replace(/^[!~]/, ''));

/** Somebody's name, with what they say in the next line. */
function isCharacterLine(lines: readonly string[], index: number): boolean {
  const line = lines[index]?.trim() ?? '';
  if (!line || !lines[index + 1]?.trim()) return false;
  if (line.startsWith('@')) return line.length > 1;
  if (/^[!.>~=#(]/.test(line) || isHeading(line) || isTransition(line)) return false;
  const [name = ''] = line.split('(');
  return /\p{Lu}/u.test(name) && !/\p{Ll}/u.test(name);
}

/** Whether a line of capitals within a speech ends like a sentence, and is no name. */
const isShout = (line: string) => !line.startsWith('@') && /[!?…,.-]$/.test(line);

/** Reads what somebody says, from the line with their name on. */
export function parseCharacterDialogue(
  characterLine: string,
  lines: readonly string[],
  startIndex: number,
): { token: Speech; nextIndex: number } {
  const [speech, parentheticals]: [string[], string[]] = [[], []];
  let nextIndex = startIndex + 1;
  for (; nextIndex < lines.length; nextIndex++) {
    const line = lines[nextIndex]?.trim() ?? '';
    const parenthetical = patterns.parenthetical.exec(line)?.[1];
    if (parenthetical !== undefined) parentheticals.push(parenthetical);
    else if (!line || isHeading(line) || isTransition(line) || (isCharacterLine(lines, nextIndex) && !isShout(line))) break;
    else speech.push(line);
  }
  return { token: { type: 'dialogue', ...readCharacter(characterLine.trim()), dialogue: speech.join('\n'), parentheticals }, nextIndex };
}

/** A name in capitals, what stands behind it in parentheses, and the mark of those who speak at once. Any other line is a name as it stands. */
function readCharacter(line: string): Pick<Speech, 'character'> & Required<Pick<Speech, 'extension' | 'isDual'>> {
  const whole = line.replace(/^@/, '');
  const isDual = whole.endsWith('^');
  const unmarked = isDual ? whole.slice(0, -1).trimEnd() : whole;
  const open = unmarked.indexOf('(');
  const [name, extension] = open < 0 ? [unmarked, ''] : [unmarked.slice(0, open), unmarked.slice(open)];
  const hasForm = /^\p{Lu}[\p{Lu}\p{M}\d\s\-'’.]+$/u.test(name) && (!extension || /^\([^)]+\)$/.test(extension));
  return hasForm ? { character: name.trim(), extension, isDual } : { character: whole.trim(), extension: '', isDual: false };
}

/** Bold, italic and underlined words, from the marks that hold the most to those that hold the least. */
const emphasis = {
  boldItalicUnderline: /_\*{3}(?=\S)([^*\n]*[^*\s])\*{3}_|\*{3}_(?=\S)([^_\n]*[^_\s])_\*{3}/g,
  boldItalic: /\*{3}(?=\S)([^*\n]*[^*\s])\*{3}/g,
  boldUnderline: /_\*{2}(?=\S)([^*\n]*[^*\s])\*{2}_|\*{2}_(?=\S)([^_\n]*[^_\s])_\*{2}/g,
  italicUnderline: /_\*(?=\S)([^*\n]*[^*\s])\*_|\*_(?=\S)([^_\n]*[^_\s])_\*/g,
  bold: /\*{2}(?=\S)((?:[^*\n]|\*(?!\*))+)\*{2}/g,
  italic: /(?<!\\)\*(?=\S)([^*\n]*[^*\s\\])\*/g,
  underline: /(?<![\\\p{L}\d])_(?=\S)([^_\n]*[^_\s\\])_(?![\p{L}\d])/gu,
} as const;

export const stripFormatting = (text: string): string =>
  /[*_]/.test(text)
    ? Object.values(emphasis).reduce((text, form) => text.replace(form, (_, one?: string, two = '') => one ?? two), text)
    : text;
