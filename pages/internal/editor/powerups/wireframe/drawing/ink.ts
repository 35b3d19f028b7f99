import type { WireframeSize } from '#contract/powerups/wireframe.ts';
import { type Drawable, drawWidget } from './drawn.ts';
import { look, themeFor, type WireframeLook, type WireframeTheme } from './looks/themes.ts';
import type { LinesNote, WordsNote } from './pen/notes.ts';
import { codeFont, codeW } from './pen/pen.ts';
import { reaches } from './words/measure.ts';

/** The distance from the middle of a line to the foot of its box, in ems. */
const foot = 0.6;

/** How far the words of a widget reach from its corner, to the right and down: also beyond its box. */
export function inkSize(node: Drawable, spec: WireframeLook | undefined, blocks = false): WireframeSize {
  const { notes, theme } = blocks ? { notes: [], theme: look(spec) } : drawWidget(node, themeFor(spec, {}));
  const extent = { w: 0, h: 0 };
  for (const note of notes) {
    if (note.k !== 'text') continue;
    const { right, bottom } = note.multi ? linesOf(note, theme) : lineOf(note);
    Object.assign(extent, { w: Math.max(extent.w, right), h: Math.max(extent.h, bottom) });
  }
  return extent;
}

const after = { start: 1, middle: 0.5, end: 0 } as const;

const lineOf = ({ x, y, w, size, anchor, text }: WordsNote) =>
  text.trim() ? { right: x + w * after[anchor], bottom: y + foot * size } : { right: 0, bottom: 0 };

function linesOf({ x, y, w, size, anchor, lines, lineH, font }: LinesNote, theme: WireframeTheme): { right: number; bottom: number } {
  const widths = lines.map((line) => {
    if (font === codeFont) return codeW * size * line.reduce((sum, { t }) => sum + t.length, 0);
    return reaches(line, size / (theme.textScale ?? 1), theme).at(-1) ?? 0;
  });
  const last = widths.findLastIndex((width) => width > 0);
  if (last < 0) return { right: 0, bottom: 0 };
  const at = { start: x, middle: x + w / 2, end: x + w }[anchor];
  return { right: at + Math.max(...widths) * after[anchor], bottom: y + lineH * (last + 0.5) + foot * size };
}
