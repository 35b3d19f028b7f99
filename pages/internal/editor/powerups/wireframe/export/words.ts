import type { Note } from '../drawing/pen/notes.ts';
import { richPlain } from '../drawing/words/rich-text.ts';

export type TextNote = Extract<Note, { k: 'text' }>;
export type Lines = Extract<TextNote, { multi: true }>;

/** The words as they show. Lines that somebody has typed stay lines. */
export function shownWords(note: TextNote): string {
  if (!note.multi) return note.text;
  const lines = note.lines.map((line) => line.map(({ t }) => t).join(''));
  if (!note.rich) return lines.join('\n');
  const typed = richPlain(note.words);
  let read = 0;
  return lines.reduce((text, line, index) => {
    const start = typed.toLowerCase().indexOf(line.toLowerCase().trim().replace(/…$/, ''), read);
    const between = start < 0 ? '' : typed.slice(read, start);
    if (start >= 0) read = start + line.trim().length;
    return index === 0 ? line : `${text}${between.includes('\n') ? '\n' : ' '}${line}`;
  }, '');
}

const generic = ['-apple-system', 'system-ui', 'blinkmacsystemfont', 'sans-serif', 'serif', 'cursive', 'monospace', 'ui-monospace'];

/** The first real name in a list of families. Our own variable fonts have the names of the usual ones. */
export function familyOf({ font = '' }: { readonly font?: string | undefined }): string {
  const names = Array.from(font.matchAll(/'((?:\\'|[^'])*)'|"([^"]*)"|([^\s,][^,]*)/g), ([, ...forms]) =>
    (forms.find(Boolean) ?? '').replaceAll(String.raw`\'`, "'").trim(),
  );
  return (names.find((name) => name && !generic.includes(name.toLowerCase())) ?? 'Inter').replace(/ Variable$/, '');
}
