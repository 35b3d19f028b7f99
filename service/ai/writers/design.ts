import { htmlEncode } from '#contract/markup.ts';
import { isRecord } from '#contract/plain-data.ts';
import { preset } from '#contract/powerups/design/presets.ts';
import { cleanPage, type DesignPage } from '#contract/powerups/design.ts';
import { design } from '../forms/design.ts';
import { aboutPages, linesOfPage, writePageLines } from '../layouts/design-lines.ts';
import { aboutFrames, readFrame, writeFrame } from '../layouts/frame-lines.ts';
import { layOutPoster } from '../layouts/poster.ts';
import { piecesOfPoster } from '../layouts/poster-pieces.ts';
import { lineOfAll } from '../lines/lines.ts';
import { colourIn } from '../pictures/colour-in.ts';
import { type ContentLines, writer } from '../writer.ts';

const ground = lineOfAll('Background colour: ');

/** All that lies on a page is a line, and so is its ground. */
export default writer({
  asked: ['QZ_Design_ID', 'gendesigner2'],
  answers: design,
  reply({ title, format, ...poster }, { asked, data, brand }) {
    if (asked === 'gendesigner2') {
      const { width: w, height: h } = Object(data.modifyData);
      const page = cleanPage(layOutPoster(poster, sizeOf(preset(format) ?? { w, h }), brand));
      const generatedui = JSON.stringify({ title: htmlEncode(title), c: piecesOfPoster(page, brand) });
      return { generatedui, isCompressed: true, initoffset: true, container: true };
    }
    // The window may show another page by now, so the answer names the one that it was asked for.
    const { id, ...size } = Object(data.page);
    const page = layOutPoster(poster, sizeOf(preset(format) ?? size), brand);
    return { generateddesign: JSON.stringify({ title, page: { id, ...page } }) };
  },
  changes: {
    as: 'lines',
    read: (present) => (isFrame(present) ? readFrame(present) : read(present)),
    hint: (present) => (isFrame(present) ? aboutFrames : aboutPages),
    write: (lines, present) => (isFrame(present) ? writeFrame(lines, present) : write(lines, present)),
  },
});

/** Whether the design is a frame on a board, whose pieces are components. */
const isFrame = (present: unknown) => isRecord(present) && Array.isArray(present.c);

const sizeOf = ({ w, h }: { readonly w?: unknown; readonly h?: unknown }) => ({ w: sideOf(w), h: sideOf(h) });
const sideOf = (value: unknown) => (typeof value === 'number' && value >= 16 && value <= 10_000 ? value : 1080);

const pageIn = (present: unknown): DesignPage => cleanPage(isRecord(present) ? present.page : undefined);

function read(present: unknown): ContentLines {
  const page = pageIn(present);
  const title = isRecord(present) ? String(present.title ?? '') : '';
  const { bg } = page;
  return { title, lines: [...linesOfPage(page), ...ground.tell(typeof bg === 'string' ? bg : '')] };
}

function write({ title, lines }: ContentLines, present: unknown): Record<string, unknown> {
  const page = pageIn(present);
  const { said, others } = ground.read(lines);
  writePageLines(page, others);
  if (said && said !== page.bg) page.bg = colourIn(said) ?? page.bg;
  const isRenamed = title !== read(present).title;
  return { generateddesign: JSON.stringify({ ...(isRenamed && { title }), page, isChanged: true }) };
}
