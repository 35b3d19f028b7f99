/*
 * Turns the columns that a model writes into the pieces of a whiteboard: a bold heading for each
 * column and its notes beneath.
 */
import { board } from '../../../contract/ai/board.ts';
import { htmlEncode } from '../../../contract/markup.ts';
import { noteColourNames, noteColours } from '../../../contract/note-colours.ts';
import { kind } from '../kind.ts';

const [width, height, gap, heading] = [180, 130, 20, 40];

/** Columns of notes, each in a colour of its own, in the short form of components. */
export default kind({
  asked: ['genwhiteboard'],
  answers: board,
  reply({ title, columns }) {
    const c = columns.flatMap(({ name, notes }, column) => {
      // Columns stand 180 + 2 × 20 = 220 apart, so the third starts at 440.
      const x = column * (width + 2 * gap);
      // The colours start again when there are more columns than names.
      const colour = noteColours[noteColourNames[column % noteColourNames.length] ?? 'yellow'];
      const head = { t: 'QZ_Text', x, y: 0, w: width, h: 26, text: htmlEncode(name), fontSize: 18, fw: 'bold' };
      // Rows are 150 apart below the heading: 40, 190, 340.
      const sheet = (text: string, row: number) => ({
        ...{ t: 'QZ_Note2', x, y: heading + row * (height + gap), w: width, h: height, text: htmlEncode(text), fontSize: 15, fc: [colour] },
      });
      return [head, ...notes.map(sheet)];
    });
    return { generatedui: JSON.stringify({ title, c }), isCompressed: true, initoffset: true };
  },
});
