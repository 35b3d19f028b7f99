import { colord } from 'colord';
import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { htmlEncode } from '#contract/markup.ts';
import { noteColourNames, noteColours } from '#contract/note-colours.ts';
import { frameChanges } from '../layouts/frame-lines.ts';
import { writer } from '../writer.ts';

const note = z.union([name, z.object({ text: name, colour: z.enum(noteColourNames) })]);

/** Notes in columns, as a model writes them for a whiteboard. A column without a name is a block of notes. */
const board = z.object({
  title: z.string(),
  columns: z.array(z.object({ name: z.string(), notes: z.array(note) })).min(1),
});

const [width, height, gap, heading] = [180, 130, 20, 40];

/** About how many letters a line of a note has, and how high it is in pixels. */
const [inLine, lineHeight] = [20, 19];

/** A long text needs a higher note. */
function heightFor(text: string): number {
  const lines = text.split('\n').reduce((count, line) => count + Math.max(1, Math.ceil(line.length / inLine)), 0);
  return Math.max(height, lines * lineHeight + 30);
}

/** Columns of notes, each in a colour of its own, in the short form of components. */
export default writer({
  asked: ['genwhiteboard'],
  answers: board,
  reply({ title, columns }, { data }) {
    const tint = tintsOf(data.themeAccent);
    const colourOf = (column: number) => tint?.(column) ?? noteColours[noteColourNames[column % noteColourNames.length] ?? 'yellow'];
    let x = 0;
    const c = columns.flatMap(({ name, notes }, column) => {
      const left = x;
      const inRow = name ? 1 : Math.ceil(Math.sqrt(notes.length));
      const bottoms: number[] = Array(inRow).fill(name ? heading : 0);
      x += inRow * (width + gap) + gap;
      // An empty column has a sheet to write on.
      const sheets = (notes.length > 0 ? notes : ['']).map((note, index) => {
        const { text, colour } = typeof note === 'string' ? { text: note, colour: undefined } : note;
        const [place, h] = [index % inRow, heightFor(text)];
        const y = bottoms[place] ?? 0;
        bottoms[place] = y + h + gap;
        const fc = [colour ? noteColours[colour] : colourOf(column)];
        return { t: 'QZ_Note2', x: left + place * (width + gap), y, w: width, h, text: htmlEncode(text), fontSize: 15, fc };
      });
      const head = { t: 'QZ_Text', x: left, y: 0, w: width, h: 26, text: htmlEncode(name), fontSize: 18, fw: 'bold' };
      return name ? [head, ...sheets] : sheets;
    });
    return { generatedui: JSON.stringify({ title: htmlEncode(title), c }), isCompressed: true, initoffset: true };
  },
  changes: frameChanges,
});

/** Notes on a section sit with its theme, unless that has no colour. */
function tintsOf(accent: unknown): ((column: number) => string) | undefined {
  const colour = colord(String(accent));
  const { h, s } = colour.toHsl();
  return colour.isValid() && s > 15 ? (column) => colord({ h, s: Math.max(60, s), l: column % 2 ? 84 : 91 }).toHex() : undefined;
}
