import { areOverlapping, type Box, type Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignElement } from '#contract/powerups/design.ts';
import { boxAround, middleOf } from '#stage/boxes.ts';
import { ease } from './easing.ts';

/** The look of an element at a moment, against the one that it has on its page. */
export interface MotionState {
  /** The element has not come in yet, or has gone. */
  readonly hidden: boolean;
  readonly op: number;
  readonly tx: number;
  readonly ty: number;
  /** The scale in all directions; `sx` and `sy` are those along its own sides. */
  readonly sc: number;
  readonly sx: number;
  readonly sy: number;
  /** In degrees. */
  readonly turn: number;
  readonly blur: number;
  /** How far it still lies below while it comes out of a slit, as a share of its height. */
  readonly mask: number;
  /** How far a bar is that sweeps over it. */
  readonly bar: number | undefined;
  /** How far an entrance is, for what it draws only in part. */
  readonly frac: number;
  /** The part of its width that shows. */
  readonly clip: readonly [from: number, to: number];
  /** The circle about its middle in which it shows, as a share of the one around it. */
  readonly iris: number;
}

export const atRest: MotionState = {
  hidden: false,
  op: 1,
  tx: 0,
  ty: 0,
  sc: 1,
  sx: 1,
  sy: 1,
  turn: 0,
  blur: 0,
  mask: 0,
  bar: undefined,
  frac: 1,
  clip: [0, 1],
  iris: 1,
};

/** How a morph changes the elements of a scene, by their ids, and all others. */
export interface Overlay {
  readonly els: ReadonlyMap<string, CarriedMotion>;
  readonly others: number;
}

export interface CarriedMotion {
  readonly tx: number;
  readonly ty: number;
  readonly sc: number;
  readonly op: number;
  readonly sx?: number;
  readonly sy?: number;
  readonly turn?: number;
  /** The element was on the screen before, and does not come in again. */
  readonly noIn?: boolean;
}

type Pose = Partial<MotionState>;
/** `k` is the eased progress, `p` the even one. */
type Effect = (k: number, p: number, reach: number, element: DesignElement) => Pose;

/** How an element comes in. The same ways backwards lead out: what rises goes on upwards, and slides have a side of their own. */
const effects: Readonly<Record<string, Effect>> = {
  fade: (k) => ({ op: k }),
  rise: (k, p, reach) => ({ ty: (1 - k) * reach, op: 2 * p }),
  drop: (k, p, reach) => ({ ty: (k - 1) * reach, op: 2 * p }),
  'slide-left': (k, p, reach) => ({ tx: (k - 1) * reach * 2.5, op: 2 * p }),
  'slide-right': (k, p, reach) => ({ tx: (1 - k) * reach * 2.5, op: 2 * p }),
  zoom: (k, p) => ({ sc: 0.6 + 0.4 * k, op: 2 * p }),
  pop: (_, p) => ({ sc: ease('bouncy', p), op: 4 * p }),
  flip: (k, p) => ({ sx: Math.sin((k * Math.PI) / 2), op: 4 * p }),
  blur: (k, _, reach) => ({ blur: (1 - k) * reach * 0.25, op: k }),
  iris: (k) => ({ iris: k }),
  wipe: (k) => ({ clip: [0, k] }),
  mask: (k) => ({ mask: 1 - k }),
  bar: (_, p) => ({ bar: p, op: p < 0.5 ? 0 : 1 }),
  draw: (k) => ({ frac: k }),
  count: (k) => ({ frac: k }),
  type: (_, p) => ({ frac: p }),
  letters: (_, p) => ({ frac: p }),
  words: (_, p) => ({ frac: p }),
  track: (k) => ({ frac: k, op: k }),
};

/** What goes on while it shows; `turns` counts how often. */
const emphases: Readonly<Record<string, (turns: number, reach: number) => Pose>> = {
  drift: (turns, reach) => ({ tx: wave(turns / 2) * reach * 0.25, ty: wave(turns) * reach * 0.08 }),
  float: (turns, reach) => ({ ty: -wave(turns) * Math.min(reach * 0.25, 14) }),
  pulse: (turns) => ({ sc: 1 + 0.03 * (1 - Math.cos(turns * 2 * Math.PI)) }),
  spin: (turns) => ({ turn: turns * 360 }),
  wiggle: (turns) => ({ turn: 4 * wave(turns) }),
  bounce: (turns, reach) => ({ ty: -Math.abs(Math.sin(turns * Math.PI)) * reach * 0.35 }),
};

const wave = (turns: number) => Math.sin(turns * 2 * Math.PI);

/** What moves as one thing: an element, or those of a group that have the same motion. */
export interface Whole {
  /** How far it moves. */
  readonly reach: number;
  /** The point about which it grows. */
  readonly middle: Readonly<Point>;
}

const alone = ({ x, y, w, h }: DesignElement): Whole => ({
  reach: clamp(Math.min(w, h) * 0.6, 30, 160),
  middle: { x: x + w / 2, y: y + h / 2 },
});

const boxOf = ({ x, y, w, h }: DesignElement): Box => ({ x, y, width: w, height: h });

/** What grows as one, for each element of a scene: of those that move alike, only what lies on one another. */
export function wholesOf(els: readonly DesignElement[]): (element: DesignElement) => Whole {
  const keyOf = ({ id, g, anim }: DesignElement) => (g && anim ? `${g} ${JSON.stringify(anim)}` : id);
  const wholes = new Map<string, { reach: number; piles: readonly Box[] }>();
  for (const element of els) {
    const [key, box] = [keyOf(element), boxOf(element)];
    const { reach, piles } = wholes.get(key) ?? { reach: 0, piles: [] };
    const pile = boxAround([box, ...piles.filter((each) => areOverlapping(each, box))]);
    const others = piles.filter((each) => !areOverlapping(each, box));
    wholes.set(key, { reach: Math.max(reach, alone(element).reach), piles: [...others, pile] });
  }
  return (element) => {
    const { reach = alone(element).reach, piles = [] } = wholes.get(keyOf(element)) ?? {};
    const box = boxOf(element);
    return { reach, middle: middleOf(piles.find((each) => areOverlapping(each, box)) ?? box) };
  };
}

/** The state of an element so many seconds into its scene. */
export function state(element: DesignElement, lt: number, dur: number, noExit = false, whole: Whole = alone(element)): MotionState {
  const { in: enter, emph, out } = element.anim ?? {};
  const { reach } = whole;
  const shownAt = enter ? enter.at + enter.dur : 0;
  if (enter && lt < enter.at) return { ...atRest, hidden: true, op: 0, frac: 0 };
  const poses: Pose[] = [];
  if (enter && lt < shownAt) {
    const p = (lt - enter.at) / enter.dur;
    poses.push(effects[enter.fx]?.(ease(enter.ease, p), p, reach, element) ?? {});
  }
  if (emph && lt > shownAt) poses.push(emphases[emph.fx]?.((lt - shownAt) / emph.dur, reach) ?? {});
  if (out && !noExit && lt > dur - out.dur) {
    const p = clamp((dur - lt) / Math.min(out.dur, Math.max(dur, 0.01)), 0, 1);
    if (p === 0) return { ...atRest, hidden: true, op: 0 };
    poses.push(away(effects[out.fx]?.(ease(out.ease, p), p, reach, element) ?? {}));
  }
  return poses.length > 0 ? poses.map((pose) => grown(pose, element, whole)).reduce<MotionState>(together, atRest) : atRest;
}

/** Parts of a whole keep their places in it while it grows. */
function grown(pose: Pose, element: DesignElement, { middle }: Whole): Pose {
  const { sc = 1, sx = 1, tx = 0, ty = 0 } = pose;
  const { x, y } = alone(element).middle;
  return { ...pose, tx: tx + (sc * sx - 1) * (x - middle.x), ty: ty + (sc - 1) * (y - middle.y) };
}

/** The state while a morph leads into the scene or out of it. */
export function stateMo(element: DesignElement, lt: number, dur: number, noExit: boolean, overlay?: Overlay, whole?: Whole): MotionState {
  if (!overlay) return state(element, lt, dur, noExit, whole);
  const carried = overlay.els.get(element.id);
  if (!carried) {
    const own = state(element, lt, dur, noExit, whole);
    return { ...own, op: own.op * overlay.others };
  }
  const own = state(carried.noIn ? withoutEntrance(element) : element, lt, dur, noExit, whole);
  const { tx, ty, sc, op, sx = own.sx, sy = own.sy, turn = 0 } = carried;
  return { ...own, tx: own.tx + tx, ty: own.ty + ty, sc: own.sc * sc, op: own.op * op, sx, sy, turn: own.turn + turn };
}

function withoutEntrance(element: DesignElement): DesignElement {
  const { in: _, ...anim } = element.anim ?? {};
  return { ...element, anim };
}

const away = ({ ty = 0, clip, ...pose }: Pose): Pose => ({ ...pose, ty: -ty, ...(clip && { clip: [1 - clip[1], 1] }) });

const together = (one: MotionState, other: Pose): MotionState => {
  const { op = 1, tx = 0, ty = 0, sc = 1, sx = 1, sy = 1, turn = 0, blur = 0, mask = 0, frac = 1, clip = [0, 1], iris = 1 } = other;
  return {
    hidden: false,
    op: one.op * clamp(op, 0, 1),
    tx: one.tx + tx,
    ty: one.ty + ty,
    turn: one.turn + turn,
    sc: one.sc * sc,
    sx: one.sx * sx,
    sy: one.sy * sy,
    blur: one.blur + blur,
    mask: Math.max(one.mask, mask),
    bar: one.bar ?? other.bar,
    frac: Math.min(one.frac, clamp(frac, 0, 1)),
    iris: Math.min(one.iris, iris),
    clip: [Math.max(one.clip[0], clip[0]), Math.min(one.clip[1], clip[1])],
  };
};
