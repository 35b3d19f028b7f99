import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { htmlEncode } from '#contract/markup.ts';
import { fitLogo, logoOn } from '../layouts/brand.ts';
import { frameChanges } from '../layouts/frame-lines.ts';
import { logoPiece, pictureSlot } from '../layouts/poster-pieces.ts';
import { writer } from '../writer.ts';

/** A mood board as a model writes it. Where all of it stands follows from the frame. */
const mood = z.object({
  title: name,
  /** How it feels. */
  words: z.array(name),
  /** What each photo shows. */
  photos: z.array(name).min(1),
  colours: z.array(hex).min(1),
  /** The names of fonts, for headings and for running text. */
  heading: name,
  text: name,
});

const gap = 16;

/** Colours, then pictures, then what the letters look like. */
export default writer({
  asked: ['genmoodboard'],
  answers: mood,
  reply({ title, words, colours, photos, heading, text }, { data, brand }) {
    // The frame has a margin of its own.
    const width = Math.max(480, (Number(Object(data.modifyData).width) || 760) - 60);
    const tiles = inRows(colours.length, 6, { width, y: 0, heightOf: () => 120 });
    const pictures = inRows(photos.length, 4, { width, y: tiles.foot, heightOf: (w) => Math.round(w * 0.75) });
    const letters = pictures.foot + gap / 2;
    const logo = brand && logoOn(brand, '#ffffff');
    const mark = logo && fitLogo(logo, { w: width * 0.25, h: 58 });
    const room = { x: 0, y: letters, w: width - (mark ? mark.w + gap : 0), h: 58 };
    const c = [
      ...(logo && mark ? [logoPiece(logo, { ...mark, x: width - mark.w, y: letters })] : []),
      ...colours.map((selectedColor, index) => ({ t: 'QZ_ColorCode_ID', ...tiles.boxes[index], selectedColor, showHexCode: true })),
      ...pictures.boxes.map((box, index) => pictureSlot(box, photos[index] ?? '')),
      { t: 'QZ_Text', ...room, text: htmlEncode(title), fontType: heading, fontSize: 44, fw: 'bold' },
      { t: 'QZ_Text', x: 0, y: letters + 66, w: width, h: 28, text: htmlEncode(words.join(' · ')), fontType: text, fontSize: 20 },
    ];
    return { generatedui: JSON.stringify({ title: htmlEncode(title), c }), isCompressed: true, initoffset: true, container: true };
  },
  changes: frameChanges,
});

interface Room {
  readonly width: number;
  readonly y: number;
  heightOf(width: number): number;
}

/** Boxes of one size in each row, of which there are as few as hold so many side by side. `foot` is where the next thing can stand. */
function inRows(count: number, most: number, { width, y, heightOf }: Room) {
  const perRow = Math.ceil(count / Math.ceil(count / most));
  const w = Math.round((width - (perRow - 1) * gap) / perRow);
  const h = heightOf(w);
  const boxes = Array.from({ length: count }, (_, index) => ({
    x: (index % perRow) * (w + gap),
    y: y + Math.floor(index / perRow) * (h + gap),
    w,
    h,
  }));
  return { boxes, foot: y + Math.ceil(count / perRow) * (h + gap) };
}
