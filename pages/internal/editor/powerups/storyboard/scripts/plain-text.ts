import { cutSceneNumber, type ImportFrame, type ReadScript, sceneHeading, withoutReturns } from './script.ts';

const time = String.raw`\d{1,2}:\d{2}(?::\d{2})?(?:[.,]\d{1,3})?`;

const daytimes = [
  'dawn|sunrise|morning|day|noon|afternoon|dusk|sunset|evening|night|midnight',
  'morgengrauen|morgen|tag|mittag|nachmittag|(?:morgen|abend)?d(?:ä|ae)mmerung|sonnen(?:auf|unter)gang|abend|nacht|mitternacht',
  'aube|matin|jour|midi|apr[èe]s-midi|cr[ée]puscule|soir|nuit|minuit',
  'amanecer|ma[ñn]ana|d[íi]a|mediod[íi]a|tarde|atardecer|anochecer|noche|medianoche|alba|mattina|giorno|pomeriggio|tramonto|sera|notte',
].join('|');

/** "Inside" and "outside", as scripts begin their scenes in German, French, Spanish and Italian. */
const places = 'innen|au(?:ss|ß)en|int[ée]rieur|ext[ée]rieur|interior|exterior|interno|esterno';

/** Each pattern is for a whole line. */
const patterns = {
  empty: /^\s*$/,
  /** Also a row of a table, which has its number in the first column. */
  numberedItem:
    /^\s*(?:(?:#?(\d{1,3}[a-z]?)[.):]|(?:shot|frame|panel)\s+#?(\d{1,3}[a-z]?)(?:[.):]|\s*[–—-]))\s+|#?\d{1,3}[a-z]?[.)]?[^\S\t]*[\t;]\s*)(\S.*)$/is,
  bulletItem: /^\s*[-*•–]\s+\S/,
  /** A name of up to four words, each with a capital: "Old Man (whispering): Come in." */
  characterDialogue: /^\s*(\p{Lu}[\p{L}\p{M}\d.'’-]*(?: [\p{Lu}\d][\p{L}\p{M}\d.'’-]*){0,3})(?: \([^()]{1,60}\))?:(?:\s+(\S.*))?$/su,
  /** A direction, which begins like a line of speech although nobody speaks. */
  direction: /^\s*(?:scene|shot|frame|panel|int|ext|fade|cut|dissolve)\b/i,
  timestamp: new RegExp(String.raw`^\s*[[(]?(${time})(?![\d:])(?:\s*(?:-->|[-–])\s*${time})?[\])]?(.*)$`, 's'),
  /** Stands above the time of each subtitle, and says nothing. */
  subtitleNumber: /^\d+[^\S\n]*\n(?=\d+:\d\d:\d\d[,.]\d{3} -->)/gm,
  sceneHeader: /^\s*(scene)\s+#?(\d+[a-z]?|[ivxlc]+)(?![\p{L}\d])/iu,
  timeOfDay: new RegExp(String.raw`^\s*\S.{0,80}? ?[-–—,/] ?(?:${daytimes})[.:]?\s*$`, 'iu'),
  place: new RegExp(String.raw`^(?:\d{1,3}[a-z]?\s+)?(?:${places})(?:\s?/\s?(?:${places}))?[.:]\s*\S`, 'iu'),
} as const;

const speechOf = (line: string) => (patterns.direction.test(line) ? null : patterns.characterDialogue.exec(line));
const isTimeLocation = (line: string) =>
  patterns.timeOfDay.test(line) || patterns.place.test(line.trim()) || sceneHeading.test(line.trim());

/** What a line counts as is what accepts it first. */
const counted = [
  ['empty', (line: string) => patterns.empty.test(line)],
  ['numbered', (line: string) => patterns.numberedItem.test(line)],
  ['bullet', (line: string) => patterns.bulletItem.test(line)],
  ['dialogue', (line: string) => speechOf(line) !== null],
  ['timestamped', (line: string) => patterns.timestamp.test(line)],
  ['scene', (line: string) => patterns.sceneHeader.test(line) || isTimeLocation(line)],
] as const;

const layouts = {
  timestamped: parseTimestamped,
  numbered: parseNumberedList,
  dialogue: parseDialogue,
  scene: parseSceneBased,
  paragraph: parseParagraphs,
  line: parseLineByLine,
} as const;
type Layout = keyof typeof layouts;

/** Reads a text without any markup by the layout that most of it follows. */
export const readPlainText: ReadScript = (written) => {
  const text = withoutReturns(written);
  const story = text.replace(patterns.subtitleNumber, '');
  const format = detectFormat(story);
  const frames = layouts[format](story).map((frame, index) => ({ id: null, sequence: index + 1, ...frame }));
  const metadata = { format, lineCount: text.split('\n').length, characterCount: text.length };
  return { title: 'Imported Script', frames, metadata, warnings: [] };
};

export function detectFormat(text: string): Layout {
  const lines = text.split('\n');
  const counts = new Map<string, number>();
  for (const line of lines) {
    const name = counted.find(([, accepts]) => accepts(line))?.[0] ?? '';
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  const count = (name: (typeof counted)[number][0]) => counts.get(name) ?? 0;
  const written = lines.length - count('empty');
  if (count('timestamped') > 0.3 * written) return 'timestamped';
  if (count('numbered') > 0.3 * written) return 'numbered';
  if (count('dialogue') > 0.2 * written) return 'dialogue';
  if (count('scene') > 2) return 'scene';
  return count('empty') > 0.1 * lines.length && paragraphsOf(text).length > 1 ? 'paragraph' : 'line';
}

type Found = Omit<ImportFrame, 'id' | 'sequence'>;

/** A frame begins with each line that `open` makes one of; the lines up to the next are its text. What comes before the first is left out, or opens a frame of its own. */
function cut(lines: readonly string[], open: (line: string) => Found | undefined, opening?: Found): Found[] {
  const frames: { frame: Found; text: string[] }[] = [];
  for (const line of lines) {
    if (!line.trim()) continue;
    const frame = open(line);
    if (frame) frames.push({ frame, text: frame.description ? [frame.description] : [] });
    else if (frames.length > 0) frames.at(-1)?.text.push(line.trim());
    else if (opening) frames.push({ frame: opening, text: [line.trim()] });
  }
  return frames.map(({ frame, text }) => ({ ...frame, description: text.join('\n') }));
}

function parseNumberedList(text: string): Found[] {
  return cut(text.split('\n'), (line) => {
    const item = patterns.numberedItem.exec(line);
    return item ? { type: 'numbered', title: cellsIn(item[3] ?? ''), description: '' } : undefined;
  });
}

/** The cells of a row that has any, as one reads them. */
const cellsIn = (text: string) =>
  text
    .split(/\t|;(?=\S)/)
    .map((cell) => cell.trim())
    .filter(Boolean)
    .join(', ');

function parseTimestamped(text: string): Found[] {
  return cut(text.split('\n'), (line) => {
    const [, field1, said = ''] = patterns.timestamp.exec(line.trim()) ?? [];
    if (!field1) return undefined;
    const metadata = { field1, field2: '', field3: '', field4: '' };
    return { type: 'timestamped', title: field1, description: said.replace(/^[\s–:-]+/, ''), metadata };
  });
}

const opening = { title: 'Opening', description: '' } as const;

function parseSceneBased(text: string): Found[] {
  const open = (line: string) => {
    const sceneNumber = patterns.sceneHeader.exec(line.trim())?.[2] ?? null;
    if (sceneNumber) return { type: 'scene', title: line.trim(), description: '', sceneNumber };
    return isTimeLocation(line.trim()) ? { type: 'scene', ...cutSceneNumber(line.trim()), description: '' } : undefined;
  };
  return cut(text.split('\n'), open, { type: 'scene', ...opening, sceneNumber: null });
}

/** Each speech is a frame, with all that happens until the next one. */
function parseDialogue(text: string): Found[] {
  const open = (line: string) => {
    const [, title, description = ''] = speechOf(line) ?? [];
    return title ? { type: 'dialogue', title, description: description.trim() } : undefined;
  };
  return cut(text.split('\n'), open, { type: 'dialogue', ...opening });
}

const paragraphsOf = (text: string) => text.split(/\n\s*\n/).filter((block) => block.trim());

function parseParagraphs(text: string): Found[] {
  return paragraphsOf(text).map((block) => {
    const [first = '', ...others] = block.trim().split('\n');
    return { type: 'paragraph', title: shorten(first), description: others.join('\n').trim() };
  });
}

function parseLineByLine(text: string): Found[] {
  const lines = text.split('\n').filter((line) => line.trim());
  return lines.map((line) => ({ type: 'line', title: shorten(line), description: line.trim() }));
}

const longestTitle = 50;

/** Never half a letter. */
function shorten(line: string): string {
  const start = line.slice(0, longestTitle);
  return start.length < longestTitle ? start : `${start.replace(/[\uD800-\uDBFF]$/, '')}...`;
}
