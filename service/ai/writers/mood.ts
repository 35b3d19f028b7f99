import { mood } from '#contract/ai/mood.ts';
import { htmlEncode } from '#contract/markup.ts';
import { luminanceOf } from '#contract/powerups/design.ts';
import { fitLogo, logoOn } from '../brand.ts';
import { readFrame, writeFrame } from '../frame-lines.ts';
import { logoPiece, pictureSlot } from '../poster-pieces.ts';
import { writer } from '../writer.ts';

const gap = 16;

/** Colours from light to dark, then pictures, then what the letters look like. */
export default writer({
  asked: ['genmoodboard'],
  answers: mood,
  reply({ title, words, colours, photos, ...written }, { data, brand }) {
    const heading = brand?.headingFont || written.heading;
    const text = brand?.bodyFont || written.text;
    // The frame has a margin of its own.
    const width = Math.max(480, (Number(Object(data.modifyData).width) || 760) - 60);
    const row = (count: number) => {
      const w = Math.round((width - (count - 1) * gap) / count);
      return (index: number) => ({ x: index * (w + gap), w });
    };
    const palette = [...new Set([...(brand?.colors ?? []), ...colours.map(({ hex }) => hex)])]
      .slice(0, Math.max(4, colours.length))
      .sort((one, other) => luminanceOf(other) - luminanceOf(one));
    const [colour, photo] = [row(palette.length), row(photos.length)];
    const pictures = { y: 120 + gap, h: Math.round(photo(0).w * 0.75) };
    const letters = pictures.y + pictures.h + 1.5 * gap;
    const logo = brand && logoOn(brand, '#ffffff');
    const mark = logo && fitLogo(logo, { w: width * 0.25, h: 58 });
    const c = [
      ...(logo && mark ? [logoPiece(logo, { ...mark, x: width - mark.w, y: letters })] : []),
      ...palette.map((selectedColor, index) => ({
        t: 'QZ_ColorCode_ID',
        ...colour(index),
        y: 0,
        h: 120,
        selectedColor,
        showHexCode: true,
      })),
      ...photos.map((shows, index) => pictureSlot({ ...photo(index), ...pictures }, shows)),
      {
        t: 'QZ_Text',
        x: 0,
        y: letters,
        w: width - (mark ? mark.w + gap : 0),
        h: 58,
        text: htmlEncode(title),
        fontType: heading,
        fontSize: 44,
        fw: 'bold',
      },
      { t: 'QZ_Text', x: 0, y: letters + 66, w: width, h: 28, text: htmlEncode(words.join(' · ')), fontType: text, fontSize: 20 },
    ];
    return { generatedui: JSON.stringify({ title: htmlEncode(title), c }), isCompressed: true, initoffset: true, container: true };
  },
  changes: { as: 'lines', read: readFrame, write: writeFrame },
});
