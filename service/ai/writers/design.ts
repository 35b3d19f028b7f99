import { design } from '#contract/ai/design.ts';
import { htmlEncode } from '#contract/markup.ts';
import { isRecord } from '#contract/plain-data.ts';
import { cleanPage, type DesignPage, type ElementOf, isColor, textColorFor } from '#contract/powerups/design.ts';
import { readFrame, writeFrame } from '../frame-lines.ts';
import { addText, inLines, inOneLine, isText } from '../page-texts.ts';
import { layOutPoster } from '../poster.ts';
import { piecesOfPoster } from '../poster-pieces.ts';
import { type Lines, writer } from '../writer.ts';

const ground = 'Background colour: ';

/** The texts of a page are lines, and so is its ground; all else of it stays untouched. */
export default writer({
  asked: ['QZ_Design_ID', 'gendesigner2'],
  answers: design,
  reply(answer, { asked, data, brand }) {
    if (asked === 'gendesigner2') {
      const { width, height } = Object(data.modifyData);
      const page = cleanPage(layOutPoster(answer, { w: sideOf(width), h: sideOf(height) }, brand));
      const generatedui = JSON.stringify({ title: htmlEncode(answer.title), c: piecesOfPoster(page, brand) });
      return { generatedui, isCompressed: true, initoffset: true, container: true };
    }
    const [w, h] = [sideOf(Object(data.page).w), sideOf(Object(data.page).h)];
    // It goes to the page that it was asked for.
    const { id } = Object(data.page);
    return { generateddesign: JSON.stringify({ title: answer.title, page: { id, ...layOutPoster(answer, { w, h }, brand) } }) };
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
  const { bg, els } = pageIn(present);
  const texts = els.filter(isText).sort((one, other) => one.y - other.y);
  const title = isRecord(present) ? String(present.title ?? '') : '';
  const lines = texts.map((element) => ({ text: inOneLine(element.text), of: els.indexOf(element) }));
  return { title, lines: [...lines, ...(typeof bg === 'string' ? [{ text: ground + bg, of: 'ground' }] : [])] };
}

function write({ title, lines }: Lines, present: unknown): Record<string, unknown> {
  const page = pageIn(present);
  const color = lines.find(({ of }) => of === 'ground')?.text.match(/#[0-9a-f]{6}\b/i)?.[0];
  if (isColor(color) && color !== page.bg) recolour(page, color);
  const old = [...page.els];
  const stays = new Set(lines.map(({ of }) => of));
  page.els = old.filter((element, index) => !isText(element) || stays.has(index));
  let before: ElementOf<'text'> | undefined = page.els.find(isText);
  for (const { of, text } of lines) {
    const known = typeof of === 'number' ? old[of] : undefined;
    const words = inLines(text);
    // Words in place of the colour are meant for the page: a small model counts the ground as its last text.
    if (of === undefined || (of === 'ground' && !text.includes('#'))) before = addText(page, words, before);
    else if (known?.type === 'text') {
      if (text !== inOneLine(known.text)) known.text = words;
      before = known;
    }
  }
  return { generateddesign: JSON.stringify({ title, page, isChanged: true }) };
}

/** Words that could not be read on the new ground change along. */
function recolour(page: DesignPage, color: string): void {
  const before = textColorFor(page);
  page.bg = color;
  const ink = textColorFor(page);
  for (const element of page.els) if (isText(element) && !element.bg && ink !== before && element.color === before) element.color = ink;
}
