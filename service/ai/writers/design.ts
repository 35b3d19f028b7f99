import { design } from '#contract/ai/design.ts';
import { htmlEncode } from '#contract/markup.ts';
import { isRecord } from '#contract/plain-data.ts';
import { cleanPage, type DesignPage, textColorFor } from '#contract/powerups/design.ts';
import { codeIn } from '../code-in.ts';
import { colourIn } from '../colour-in.ts';
import { linesOfPage, writePage } from '../design-lines.ts';
import { readFrame, writeFrame } from '../frame-lines.ts';
import { mapIn } from '../map-in.ts';
import { isText } from '../page-texts.ts';
import { layOutPoster } from '../poster.ts';
import { piecesOfPoster } from '../poster-pieces.ts';
import { type Line, type Lines, writer } from '../writer.ts';

const ground = 'Background colour: ';

/** All that lies on a page is a line, and so is its ground. */
export default writer({
  asked: ['QZ_Design_ID', 'gendesigner2'],
  answers: design,
  reply(answer, { asked, data, brand, words = '' }) {
    if (asked === 'gendesigner2') {
      const { width, height } = Object(data.modifyData);
      const page = cleanPage(layOutPoster(answer, { w: sideOf(width), h: sideOf(height) }, brand));
      const generatedui = JSON.stringify({ title: htmlEncode(answer.title), c: piecesOfPoster(page, brand) });
      return { generatedui, isCompressed: true, initoffset: true, container: true };
    }
    const [w, h] = [sideOf(Object(data.page).w), sideOf(Object(data.page).h)];
    // It goes to the page that it was asked for.
    const { id } = Object(data.page);
    const said = String(data.userPrompt ?? words);
    const page = layOutPoster(answer, { w, h }, brand, { code: codeIn(said), map: mapIn(said) });
    return { generateddesign: JSON.stringify({ title: answer.title, page: { id, ...page } }) };
  },
  changes: {
    as: 'lines',
    read: (present) => (isFrame(present) ? readFrame(present) : read(present)),
    write: (lines, present) => (isFrame(present) ? writeFrame(lines, present) : write(lines, present)),
  },
});

/** Of a board: its pieces are components. */
const isFrame = (present: unknown) => isRecord(present) && Array.isArray(present.c);

const sideOf = (value: unknown) => (typeof value === 'number' && value >= 16 && value <= 10_000 ? value : 1080);

const pageIn = (present: unknown): DesignPage => cleanPage(isRecord(present) ? present.page : undefined);

function read(present: unknown): Lines {
  const page = pageIn(present);
  const title = isRecord(present) ? String(present.title ?? '') : '';
  const { bg } = page;
  return { title, lines: [...linesOfPage(page), ...(typeof bg === 'string' ? [{ text: ground + bg, of: 'ground' }] : [])] };
}

function write({ title, lines }: Lines, present: unknown): Record<string, unknown> {
  const page = pageIn(present);
  const said = lines.find(({ of }) => of === 'ground')?.text;
  const color = said === ground + page.bg ? undefined : colourIn(said ?? '');
  // Words in place of the colour are meant for the page: a small model counts the ground as its last text.
  const isGround = ({ of, text }: Line) => text.startsWith(ground) || (of === 'ground' && text.includes('#'));
  writePage(
    page,
    lines.filter((line) => !isGround(line)).map((line) => (line.of === 'ground' ? { text: line.text } : line)),
  );
  if (color) recolour(page, color);
  return { generateddesign: JSON.stringify({ title, page, isChanged: true }) };
}

/** Words that could not be read on the new ground change along. */
function recolour(page: DesignPage, color: string): void {
  const before = textColorFor(page);
  page.bg = color;
  const ink = textColorFor(page);
  for (const element of page.els) if (isText(element) && !element.bg && ink !== before && element.color === before) element.color = ink;
}
