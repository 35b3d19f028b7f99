/*
 * Draws a recording as layers from back to front: the backdrop, a shadow, the window with its
 * picture and title bar, and a play sign or whatever the drawing supplies for the recording
 * itself. The layout of the contract places the parts. Clip paths go into the shared defs of the
 * drawing and are referred to by id, so the markup needs those defs beside it.
 */
import { clipLayout, type ElementOf } from '#contract/powerups/design.ts';
import { type DrawingContext, drawnPictureAddress, idOf } from './drawing.ts';
import { type Attributes, joinMarkup, type Markup, none, path, tag } from './markup.ts';
import { painted } from './paint.ts';
import { labelSvg } from './text/label.ts';

/** A recording at rest, in its window: its poster, or dark with a sign to play it. */
export function clipSvg(element: ElementOf<'clip'>, drawing: DrawingContext): Markup {
  const { poster, name, screen: { shadow = 0 } = {} } = element;
  const { bar, radius, win, video } = clipLayout(element);
  const clip = idOf(drawing, element, 'cc');
  drawing.defs.push(
    tag('clipPath', { id: clip }, tag('rect', { x: win.x, y: win.y, width: win.w, height: win.h, rx: radius || undefined })),
  );
  const screen = { x: video.x, y: video.y, width: video.w, height: video.h };
  const content = poster
    ? tag('image', { ...screen, href: drawnPictureAddress(drawing, poster), preserveAspectRatio: 'xMidYMid slice' })
    : none;
  // Any shadow but 0 gives the same one, moved down by 2% of the window's height; the window
  // covers the rest of it.
  const soft = shadow
    ? tag('rect', {
        x: win.x,
        y: win.y + win.h * 0.02,
        width: win.w,
        height: win.h,
        rx: radius || undefined,
        fill: '#000000',
        opacity: 0.18,
      })
    : none;
  // The title bar is inside the clipped group, so the window's rounded corners cut it too. The
  // recording comes last, to lie on top.
  return joinMarkup([
    clipBackdrop(element, drawing),
    soft,
    tag('g', { 'clip-path': `url(#${clip})` }, tag('rect', { ...screen, fill: '#111418' }), content, bar ? titleBar(win, bar, name) : none),
    poster || drawing.placeholders === false || drawing.recording
      ? none
      : playSign(video.x + video.w / 2, video.y + video.h / 2, Math.min(video.w, video.h) * 0.12),
    drawing.recording?.(element, drawing) ?? none,
  ]);
}

/** Draws what shows around the window of a clip. */
export function clipBackdrop(element: ElementOf<'clip'>, drawing: DrawingContext): Markup {
  const { x, y, w, h, screen: { bg: fill = 'none' } = {} } = element;
  const outline = (look: Attributes) => tag('rect', { x, y, width: w, height: h, ...look });
  // The suffix of this id differs from that of the clip path, so the two can share the defs.
  return fill === 'none' ? none : painted(outline, { fill, id: idOf(drawing, element, 'cb'), box: element }, drawing.defs);
}

function titleBar({ x, y, w }: { x: number; y: number; w: number }, bar: number, name = ''): Markup {
  // For a bar of 20 the dots stand 12, 24 and 36 from the left, with a radius of 3.2.
  const dots = ['#f87171', '#fbbf24', '#34d399'].map((fill, index) =>
    tag('circle', { cx: x + bar * (0.6 + index * 0.6), cy: y + bar / 2, r: bar * 0.16, fill }),
  );
  return joinMarkup([
    tag('rect', { x, y, width: w, height: bar, fill: '#eceff1' }),
    ...dots,
    labelSvg(name, x + w / 2, y + bar / 2, { font: 'Inter', size: bar * 0.45, color: '#475569', mid: true }),
  ]);
}

function playSign(cx: number, cy: number, r: number): Markup {
  // The tip reaches further from the centre than the flat side, because most of the area lies near
  // that side and the sign would otherwise seem to sit too far left.
  const triangle = path('M', cx - r * 0.32, cy - r * 0.5, 'L', cx + r * 0.52, cy, 'L', cx - r * 0.32, cy + r * 0.5, 'Z');
  return joinMarkup([tag('circle', { cx, cy, r, fill: '#ffffff', 'fill-opacity': 0.85 }), tag('path', { d: triangle, fill: '#111418' })]);
}
