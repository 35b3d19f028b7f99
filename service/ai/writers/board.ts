import { colord } from 'colord';
import { board } from '#contract/ai/board.ts';
import { htmlEncode } from '#contract/markup.ts';
import { noteColourNames, noteColours } from '#contract/note-colours.ts';
import { readFrame, writeFrame } from '../frame-lines.ts';
import { writer } from '../writer.ts';

const [width, height, gap, heading] = [180, 130, 20, 40];

/** Columns of notes, each in a colour of its own, in the short form of components. */
export default writer({
  asked: ['genwhiteboard'],
  answers: board,
  reply({ title, columns }, { data }) {
    const tint = tintsOf(data.themeAccent);
    const c = columns.flatMap(({ name, notes }, column) => {
      const x = column * (width + 2 * gap);
      const colour = tint?.(column) ?? noteColours[noteColourNames[column % noteColourNames.length] ?? 'yellow'];
      const head = { t: 'QZ_Text', x, y: 0, w: width, h: 26, text: htmlEncode(name), fontSize: 18, fw: 'bold' };
      const sheet = (text: string, row: number) => ({
        t: 'QZ_Note2',
        x,
        y: heading + row * (height + gap),
        w: width,
        h: height,
        text: htmlEncode(text),
        fontSize: 15,
        fc: [colour],
      });
      return [head, ...notes.map(sheet)];
    });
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
