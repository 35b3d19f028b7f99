import type { Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignElement, DesignRect } from '#contract/powerups/design.ts';
import type { DrawingContext } from '../../design/drawing/drawing.ts';
import { elSvg } from '../../design/drawing/element.ts';
import { type Markup, tag } from '../../design/drawing/markup.ts';
import { drawnBox } from '../../design/drawing/outlines.ts';
import { layoutText, textWidth } from '../../design/drawing/text/layout.ts';
import type { CameraPose } from './camera.ts';
import { drawRecording, type Screens } from './draw-recording.ts';
import { canBePartial, type PartialChange, partial } from './partial.ts';
import { blurred, inPixels, type MotionPen, type MovingLook, number, oncePer, rotated, scaled, translated, withDefs } from './parts.ts';
import { type MotionState, type Overlay, stateMo, type Whole } from './state.ts';

/** How a scene is drawn at a time. */
export interface SceneMoment {
  readonly lt: number;
  readonly dur: number;
  /** What is written anew changes so many times a second. */
  readonly fps: number;
  readonly noExit?: boolean;
  readonly mo?: Overlay | undefined;
  /** How far its ground has come in. */
  readonly bgOp?: number;
  /** The camera that takes the place of the scene's own. */
  readonly cam?: CameraPose | 'none' | undefined;
}

/** The id of the group with all of an element, for the prefix of its pen. */
export const placedId = (prefix: string, id: string): string => `${prefix}${id}-o`;

/** An element in its place, and all that moves it. */
export function drawMoving(
  element: DesignElement,
  draw: (element: DesignElement) => Markup,
  drawing: DrawingContext,
  pen: MotionPen<SceneMoment>,
  screens: Screens,
  whole?: Whole,
): Markup {
  const { id, rot = 0, anim } = element;
  const at = oncePer(({ lt, dur, noExit = false, mo }: SceneMoment) => stateMo(element, lt, dur, noExit, mo, whole));
  const has = (...effects: string[]) => effects.includes(anim?.in?.fx ?? '') || effects.includes(anim?.out?.fx ?? '');
  const isTraced = has('draw') && strokeDraws(element);

  const centre = { x: element.x + element.w / 2, y: element.y + element.h / 2 };
  const turn = rot ? `rotate(${rot} ${number(centre.x)} ${number(centre.y)})` : undefined;
  /** Shows the content only within an outline, which lies as the element does. */
  const within = (
    kind: string,
    outline: string,
    isActive: (state: MotionState) => boolean,
    look: (m: SceneMoment) => MovingLook,
    content: Markup,
  ) => {
    const clip = `${pen.prefix}${id}-${kind}`;
    drawing.defs.push(tag('clipPath', { id: clip }, pen.part(outline, `${id}-${kind}o`, look, { transform: turn })));
    return pen.group(`${id}-${kind}g`, (m) => ({ 'clip-path': isActive(at(m)) ? `url(#${clip})` : 'none' }), content);
  };

  const isAnew = canBePartial(element) || (isTraced && isDashedLine(element));
  let content = isAnew
    ? writtenAnew(element, isTraced, pen)
    : element.type === 'clip'
      ? drawRecording(element, drawing, pen, screens)
      : draw(element);
  if (isTraced) content = pen.group(`${id}-t`, (m) => traceAt(at(m).frac, element.type === 'line' ? 0.9 : 0.55), traceable(content));
  if (has('mask')) {
    const { x, y, w, h, r } = maskBox(element, element.type === 'image' || element.type === 'clip' ? 'exact' : '');
    const box = { x: inPixels(x), y: inPixels(y), width: inPixels(w), height: inPixels(h), rx: inPixels(r) };
    const slipped = (m: SceneMoment) => `${rotated(rot)} ${translated(0, at(m).mask * element.h * 1.25)} ${rotated(-rot)}`;
    content = pen.group(`${id}-i`, (m) => ({ transform: slipped(m) }), content);
    content = within(
      'm',
      'rect',
      ({ mask }) => mask > 0,
      () => box,
      content,
    );
  }
  if (has('wipe') || (has('draw') && !isTraced)) {
    const { x, y, w, h } = shownBox(element);
    const isUncovered = anim?.in?.fx === 'draw' && !isTraced;
    const shown = ({ clip: [from, to], frac }: MotionState) => [from, isUncovered ? Math.min(to, frac) : to] as const;
    const look = (m: SceneMoment) => {
      const [from, to] = shown(at(m));
      return { x: inPixels(x + from * w), y: inPixels(y), width: inPixels(Math.max(0, to - from) * w), height: inPixels(h) };
    };
    content = within('w', 'rect', (state) => shown(state).join() !== '0,1', look, content);
  }
  if (has('iris')) {
    const { w, h } = shownBox(element);
    const round = { cx: inPixels(centre.x), cy: inPixels(centre.y) };
    content = within(
      'r',
      'circle',
      ({ iris }) => iris < 1,
      (m) => ({ ...round, r: inPixels((at(m).iris * Math.hypot(w, h)) / 2) }),
      content,
    );
  }
  const placed = pen.group(`${id}-o`, (m) => placeAt(at(m), centre, rot), content);
  return anim?.in?.fx === 'bar' ? (`${placed}${drawBar(element, turn, at, pen)}` as Markup) : placed;
}

function placeAt({ op, tx, ty, sc, sx, sy, turn, blur, hidden }: MotionState, { x, y }: Readonly<Point>, rot: number): MovingLook {
  const [across, down] = [sx * sc, sy * sc].map((size) => Math.max(size, 0.001)) as [number, number];
  // The element is stretched along its own sides, which are turned with it.
  const steps = [translated(x + tx, y + ty), rotated(turn + rot), scaled(across, down), rotated(-rot), translated(-x, -y)];
  return { opacity: number(hidden ? 0 : op), transform: steps.join(' '), filter: blurred(blur) };
}

/** What is typed, counted or falls into place has another drawing for each step. */
function writtenAnew(element: DesignElement, isTraced: boolean, pen: MotionPen<SceneMoment>): Markup {
  const change = oncePer(({ lt, dur, fps, noExit = false, mo }: SceneMoment): PartialChange | { dash: undefined } | undefined => {
    const state = stateMo(element, Math.floor(lt * fps + 0.001) / fps, dur, noExit, mo);
    return isTraced ? (state.frac < 1 ? { dash: undefined } : undefined) : partial(element, state);
  });
  return pen.written(
    `${element.id}-v`,
    (m) => JSON.stringify(change(m)) ?? '',
    (m, prefix) => {
      const content = withDefs(prefix, (drawing) => elSvg({ ...element, ...change(m) } as DesignElement, drawing));
      return isTraced ? traceable(content) : content;
    },
  );
}

// Outlines that are traced

/** Whether the outline of an element can be followed as it is drawn; anything else is uncovered from one side. */
export const strokeDraws = (element: DesignElement): boolean =>
  element.type === 'line' ||
  (element.type === 'icon' && !element.bg) ||
  (element.type === 'shape' && Boolean(element.stroke && element.sw !== 0) && !isPattern(element.fill));

const isPattern = (fill: unknown) => typeof fill === 'object' && fill !== null && 'type' in fill && fill.type === 'pattern';
const isDashedLine = (element: DesignElement) => element.type === 'line' && element.dash !== undefined;

/** Outlines that are measured as one unit each, whatever their length. Those with dashes keep them. */
const traceable = (markup: Markup): Markup =>
  markup.replaceAll(
    /<(rect|ellipse|circle|path|polygon|polyline|line)\b(?![^>]*(?:stroke-dasharray|pathLength))/g,
    '<$1 pathLength="1"',
  ) as Markup;

/** What the outlines of a group inherit while they are traced. Their fill comes at the end, from `filledFrom` on: the head of an arrow as its line arrives. */
const traceAt = (frac: number, filledFrom: number): MovingLook => ({
  'stroke-dasharray': frac < 1 ? '1px, 2px' : 'none',
  'stroke-dashoffset': inPixels(frac < 1 ? 1 - frac : 0),
  'fill-opacity': number(clamp((frac - filledFrom) / (1 - filledFrom), 0, 1)),
});

// Places

/** The box in which an element shows that comes out of a slit. */
export function maskBox(element: DesignElement, exact: string): DesignRect & { r: number } {
  const { x, y, w, h } = element;
  if (exact !== 'exact') return { x: x - w * 0.08, y: y - h * 0.12, w: w * 1.16, h: h * 1.24, r: 0 };
  return { x, y, w, h, r: Math.min(('radius' in element && element.radius) || 0, w / 2, h / 2) };
}

/** All that is drawn of it, with its shadow. */
function shownBox(element: DesignElement): DesignRect {
  const { x, y, w, h } = drawnBox(element);
  const { shadow } = element;
  const reach = shadow ? Math.max(Math.abs(shadow.x), Math.abs(shadow.y)) + shadow.blur * 1.5 : 0;
  return { x: x - reach, y: y - reach, w: w + 2 * reach, h: h + 2 * reach };
}

/** The room that an entrance needs beside the box of an element. */
export function motionPad(element: DesignElement): { x: number; y: number } {
  if (element.type !== 'text') return { x: 0, y: 0 };
  const { size, anim } = element;
  if (anim?.in?.fx === 'letters') return { x: 0, y: size * 0.8 };
  if (anim?.in?.fx !== 'track') return { x: 0, y: 0 };
  return { x: 0.45 * size * Math.max(...layoutText(element).lines.map(({ t }) => t.length)), y: 0 };
}

// The bar that brings an element

/** The box over which a bar sweeps as an element comes: the words of a text, or all of the element. */
export function barBox(element: DesignElement): DesignRect & { color: string } {
  const { x, y, w, h, anim } = element;
  const color = anim?.in?.color ?? ('accent' in element ? element.accent : undefined) ?? '#1c7ce2';
  if (element.type !== 'text') return { x: x - 4, y, w: w + 8, h, color };
  const width = Math.min(w, textWidth(element));
  const left = x + { left: 0, center: (w - width) / 2, right: w - width }[element.align];
  return { x: left - 4, y: y - h * 0.06, w: width + 8, h: h * 1.12, color };
}

/** The part of its way that a bar covers. It grows over the whole, and then uncovers it. */
export function barSpan(phase: number | undefined): { x0: number; x1: number } | undefined {
  if (phase === undefined) return undefined;
  const half = (p: number) => clamp(p, 0, 1) ** 2 * (3 - 2 * clamp(p, 0, 1));
  return { x0: half(phase * 2 - 1), x1: half(phase * 2) };
}

function drawBar(
  element: DesignElement,
  turn: string | undefined,
  at: (m: SceneMoment) => MotionState,
  pen: MotionPen<SceneMoment>,
): Markup {
  const { x, y, w, h, color } = barBox(element);
  const look = (m: SceneMoment) => {
    const { x0, x1 } = barSpan(at(m).bar) ?? { x0: 0, x1: 0 };
    return { x: inPixels(x + w * x0), width: inPixels(w * (x1 - x0)) };
  };
  return pen.part('rect', `${element.id}-b`, look, { y, height: h, fill: color, transform: turn });
}
