import { colord } from 'colord';
import { board } from '#contract/ai/board.ts';
import { htmlEncode } from '#contract/markup.ts';
import { noteColourNames, noteColours } from '#contract/note-colours.ts';
import { readFrame, writeFrame } from '../frame-lines.ts';
import { writer } from '../writer.ts';

const [width, height, gap, heading] = [180, 130, 20, 40];

const amounts = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve'];

/** How many notes somebody wants who says so and asks for no columns: "Five sticky notes with ideas". */
function amountIn(words = ''): number | undefined {
  const [, amount = ''] =
    /\b(\d{1,2}|[a-z]+)\s+(?:(?:more|new|short|sticky|post-?it|yellow)\s+)*(?:notes|stickies|post-?its)\b/i.exec(words) ?? [];
  const count = Number(amount) || amounts.indexOf(amount.toLowerCase()) + 1;
  return count > 0 && !/\b(?:columns?|groups?|each|per)\b/i.test(words) ? count : undefined;
}

/** Columns of notes, each in a colour of its own, in the short form of components. */
export default writer({
  asked: ['genwhiteboard'],
  answers: board,
  reply({ title, columns }, { data, words }) {
    const tint = tintsOf(data.themeAccent);
    const colourOf = (column: number) => tint?.(column) ?? noteColours[noteColourNames[column % noteColourNames.length] ?? 'yellow'];
    const sheet = (text: string, x: number, y: number, colour: string) => ({
      t: 'QZ_Note2',
      x,
      y,
      w: width,
      h: height,
      text: htmlEncode(text),
      fontSize: 15,
      fc: [colour],
    });
    const amount = amountIn(words);
    const inRow = Math.ceil(Math.sqrt(amount ?? 1));
    const inRows = (text: string, index: number) =>
      sheet(text, (index % inRow) * (width + gap), Math.floor(index / inRow) * (height + gap), colourOf(0));
    const inColumn = ({ name, notes }: (typeof columns)[number], column: number) => {
      const x = column * (width + 2 * gap);
      const head = { t: 'QZ_Text', x, y: 0, w: width, h: 26, text: htmlEncode(name), fontSize: 18, fw: 'bold' };
      return [head, ...notes.map((text, row) => sheet(text, x, heading + row * (height + gap), colourOf(column)))];
    };
    const all = columns.flatMap(({ notes }) => notes);
    const c = amount ? all.slice(0, amount).map(inRows) : columns.flatMap(inColumn);
    return { generatedui: JSON.stringify({ title: htmlEncode(title), c }), isCompressed: true, initoffset: true };
  },
  changes: { as: 'lines', read: readFrame, write: writeFrame },
});

/** Notes on a section sit with its theme, unless that has no colour. */
function tintsOf(accent: unknown): ((column: number) => string) | undefined {
  const colour = colord(String(accent));
  const { h, s } = colour.toHsl();
  return colour.isValid() && s > 15 ? (column) => colord({ h, s: Math.max(60, s), l: column % 2 ? 84 : 91 }).toHex() : undefined;
}
