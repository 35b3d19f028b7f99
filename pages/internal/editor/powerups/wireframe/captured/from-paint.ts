import type { PaintObject } from '#contract/paint-object.ts';
import type { WireframeNode, WireframePage } from '#contract/powerups/wireframe.ts';
import { deviceOr, inset } from '../drawing/devices.ts';
import { isHexColor } from '../drawing/looks/colors.ts';
import { newBatch } from '../import/new-ids.ts';
import { hexOn, lum } from './colors.ts';
import { controlNode } from './controls.ts';
import {
  backdrop,
  boxArea,
  groundReader,
  holdsBox,
  isSeen,
  type PageElement,
  pageGround,
  pageWidth,
  paintedElements,
  shows,
} from './elements.ts';
import { readLabel } from './labels.ts';
import { lineWords, textLines } from './lines.ts';
import { boxNodes, type CapturedPart, labelNode, type NewWidget, pictureNode } from './parts.ts';
import { inkOf } from './styles.ts';
import { hangLines, type Paragraph, paragraphsOf, textNode } from './texts.ts';

export interface CapturedPageOptions {
  /** The address of the page, from which its pictures are named. */
  readonly address?: string;
  readonly title?: string;
}

/**
 * A captured web page as a screen of widgets. What is surely a field, a picture or a button becomes one; everything else stays a box or a
 * text in its place. Call `loadPageFonts` first, so that the words take the room that they had.
 */
export function fromPaint(objects: readonly PaintObject[], { address, title }: CapturedPageOptions = {}): WireframePage {
  const width = pageWidth(objects);
  const all = paintedElements(objects, address).filter((el) => isSeen(el) && el.x < width && el.x + el.w > 0 && el.y + el.h > 0);
  const height = Math.ceil(Math.max(1, ...all.map(({ y, h }) => y + h)));
  const page = { x: 0, y: 0, w: width, h: height };
  for (const el of all) el.lines = textLines(el, width);
  // What fills the whole page is its ground.
  const whole = new Set(all.filter((el) => isPlain(el) && holdsBox(el, page, 0.02 * height) && backdrop(el, all)));
  const ground = pageGround(objects, [...whole].at(-1));
  const under = groundReader(all, ground);
  for (const el of all) {
    const ink = inkOf(el.st, hexOn(el.fill?.c, under(el)) ?? under(el));
    for (const line of el.lines) line.type = { ...line.type, text: ink };
  }
  hangLines(all);
  const paragraphs = paragraphsOf(all);
  const font = mainFont(paragraphs);
  const controls = new Map(all.flatMap((el) => [[el, controlNode(el)] as const]));
  const isShown = (el: PageElement) => !whole.has(el) && !isPage(el) && (shows(el, under(el)) || el.border !== undefined);
  const seen = all.filter((el) => isShown(el) || el.pic || controls.get(el));

  const parts: CapturedPart[] = [];
  const labelled = new Set<Paragraph>();
  for (const el of all) {
    const add = (...nodes: readonly NewWidget[]) => parts.push(...nodes.map((node) => ({ at: el.i, node })));
    const control = controls.get(el);
    const label = !control && !el.pic && (isShown(el) || el.type === 'button') ? readLabel(el, paragraphs, seen) : undefined;
    const picture = pictureNode(el);
    if (control) add(...control);
    else if (label && !labelled.has(label.paragraph)) {
      labelled.add(label.paragraph);
      add(labelNode(el, label, under(el), font));
    } else {
      if (isShown(el)) add(...boxNodes(el, page, under(el)));
      if (picture) add(picture);
    }
  }
  for (const paragraph of paragraphs) {
    const at = Math.max(...paragraph.map(({ order }) => order)) + 0.5;
    if (!labelled.has(paragraph)) parts.push({ at, node: textNode(paragraph, font) });
  }
  // All else has colours of its own, but fields take theirs from the theme.
  const fields = all.filter((el) => controls.get(el)?.some(({ type }) => ['input', 'textarea', 'dropdown'].includes(type)));
  const dark = fields.filter((el) => isDarkColor(hexOn(el.fill?.c, under(el)) ?? under(el)));
  const isDark = fields.length > 0 ? 2 * dark.length > fields.length : isDarkColor(ground);
  const device = deviceFor(width);
  const { l, t, r, b } = inset(deviceOr(device));
  // Edits are merged by ids: those of the screen before must not come back.
  const batch = newBatch();
  const nodes = nested(parts, batch);
  if (ground) nodes.unshift({ id: `${batch}-0`, ...groundNode(ground, page) });
  return {
    device,
    w: width + l + r,
    h: height + t + b,
    nodes,
    ...(title && { title }),
    theme: 'hifi',
    mode: isDark ? 'dark' : 'light',
    accent: mainAccent(parts),
    font,
  };
}

const isPlain = ({ fill, pic }: PageElement) => fill?.alpha === 1 && !fill.gradient && !pic;
const isPage = ({ type }: PageElement) => type === 'body' || type === 'html';

function deviceFor(width: number): string {
  if (width <= 500) return 'phone';
  return width <= 900 ? 'tablet' : 'desktop';
}

/** Nobody moves it by accident. */
const groundNode = (surface: string, { w, h }: { w: number; h: number }): NewWidget => ({
  type: 'box',
  x: 0,
  y: 0,
  w,
  h,
  name: 'Background',
  locked: true,
  props: { border: 'none' },
  style: { surface, radius: 0 },
});

const isDarkColor = (hex = '#ffffff') => lum(((Number.parseInt(hex.slice(1), 16) << 8) | 0xff) >>> 0) < 0.4;

/** The colour of most buttons, which ticks take too. */
const mainAccent = (parts: readonly CapturedPart[]) =>
  mostOf(
    parts.flatMap(({ node: { type, style } }) => (type === 'button' && isHexColor(String(style?.accent)) ? String(style?.accent) : [])),
  );

/** The font of most words. */
const mainFont = (paragraphs: readonly Paragraph[]) =>
  mostOf(
    paragraphs.flat().flatMap((line) =>
      line.type.font
        ? lineWords(line)
            .split(' ')
            .map(() => line.type.font)
        : [],
    ),
  );

function mostOf(texts: readonly string[]): string {
  const counts = new Map<string, number>();
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1);
  return [...counts].toSorted(([, one], [, other]) => other - one)[0]?.[0] ?? '';
}

/** Back to front, each in the smallest box around it that lies beneath it. */
function nested(parts: readonly CapturedPart[], batch: string): WireframeNode[] {
  const boxes: { readonly node: WireframeNode; readonly area: number }[] = [];
  return parts
    .toSorted((one, other) => one.at - other.at)
    .map((part, index) => {
      const node: WireframeNode = { id: `${batch}-${index + 1}`, ...part.node };
      const area = boxArea(node);
      let holder: (typeof boxes)[number] | undefined;
      for (const box of boxes) if (box.area > area && (!holder || box.area <= holder.area) && holdsBox(box.node, node)) holder = box;
      if (holder) node.parent = holder.node.id;
      if (node.type === 'box') boxes.push({ node, area });
      return node;
    });
}
