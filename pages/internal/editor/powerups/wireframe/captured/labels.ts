import { clamp } from '#contract/clamp.ts';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import { textWidth } from '../drawing/words/measure.ts';
import { richPlain } from '../drawing/words/rich-text.ts';
import { boxArea, overlap, type PageBox, type PageElement } from './elements.ts';
import { type CapturedLine, headKey, lineMiddle, lineWords } from './lines.ts';
import { styleNumber } from './styles.ts';
import type { Paragraph } from './texts.ts';

/** How much wider the words of a label run, which are drawn bold. */
const BOLD_W = 1.06;

/** The place that the label of a button or chip would have; nothing for any other widget. */
export function labelBox(
  { type, props }: Pick<WireframeNode, 'type' | 'props'>,
  { x, w, h }: PageBox,
  pageSize?: number,
): { readonly x: number; readonly w: number } | undefined {
  const usual = { chip: 12, button: clamp(0.4 * h, 11, 15) }[type];
  if (usual === undefined) return undefined;
  const wide = textWidth(richPlain(String(props?.text ?? '')), pageSize ?? usual) * BOLD_W;
  return { x: x + w / 2 - wide / 2, w: wide };
}

/** The elements whose words are content, however short. */
const texts = new Set([
  'body',
  'html',
  'td',
  'th',
  'tr',
  'code',
  'pre',
  'kbd',
  'mark',
  'p',
  'blockquote',
  'h1',
  'h2',
  'h3',
  'h4',
  'h5',
  'h6',
]);
const mostLetters = 40;
/** How far from the middle a label may stand, in pixels. */
const slack = 2;

export interface CapturedLabel {
  readonly type: 'button' | 'chip';
  readonly paragraph: Paragraph;
}

/** The short words on a filled or outlined box that make it a button or a chip. */
export function readLabel(el: PageElement, paragraphs: readonly Paragraph[], seen: readonly PageElement[]): CapturedLabel | undefined {
  const isPressed = ['button', 'submit', 'reset', 'a'].includes(el.type);
  if (texts.has(el.type) || el.h < 16 || el.h > 72 || el.w > 420) return undefined;
  const inside = paragraphs.filter(([line]) => line.els.every(({ i }) => i >= el.i) && isIn(line, el));
  const [paragraph, other] = inside;
  if (!paragraph || other || paragraph.length > 1) return undefined;
  const [line] = paragraph;
  const isAlone = !seen.some((each) => each.i > el.i && !line.els.includes(each) && overlap(each, el) > boxArea(each) / 2);
  const isCentred = Math.abs(line.x + line.w / 2 - el.x - el.w / 2) <= slack && Math.abs(lineMiddle(line) - el.y - el.h / 2) <= slack;
  const words = lineWords(line);
  if (!isAlone || !isCentred || words.length > mostLetters || line.type.underline || line.type.italic || headKey(line)) return undefined;
  const isRound = radiusOf(el) >= 0.45 * el.h;
  const type = !isPressed && isRound && el.h <= 32 ? 'chip' : 'button';
  const label = labelBox({ type, props: { text: words } }, el, line.size);
  return label && Math.max(label.w, 1.05 * line.w) <= el.w - 16 ? { type, paragraph } : undefined;
}

const isIn = ({ x, w, ...line }: CapturedLine, el: PageBox) => {
  const [across, down] = [x + w / 2, lineMiddle(line)];
  return across >= el.x && across <= el.x + el.w && down >= el.y && down <= el.y + el.h;
};

/** The corner radius of a widget. Widgets have four corners alike: what is square at one side stays so. */
export const radiusOf = ({ st, w, h }: PageElement): number =>
  Math.min(
    styleNumber(st.borderTopLeftRadius),
    styleNumber(st.borderTopRightRadius ?? st.borderTopLeftRadius),
    styleNumber(st.borderBottomRightRadius ?? st.borderTopLeftRadius),
    styleNumber(st.borderBottomLeftRadius ?? st.borderTopLeftRadius),
    w / 2,
    h / 2,
  );
