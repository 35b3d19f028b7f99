/*
 * Works out what a video shows at a time, and draws it. A time first becomes a plain VideoMoment:
 * the scenes with their place, size and opacity, and what lies over them. The drawing functions
 * turn that into markup whose moving parts can be read again for another VideoMoment, which is why
 * a scene also needs a look for times when it is absent. For a single picture, frameInner takes
 * both steps and fixes the result at its frame.
 */
import type { DesignDocument, DesignPage } from '#contract/powerups/design.ts';
import { joinMarkup, type Markup, none, tag } from '../../design/drawing/markup.ts';
import { arrangedPage } from '../../design/drawing/page.ts';
import { fontLoads } from '../../design/drawing/text/measure.ts';
import { camFlow } from './camera.ts';
import { type CaptionLine, captionAt, drawCaption } from './captions.ts';
import { transK, zoomTrans } from './easing.ts';
import type { SceneMoment } from './element.ts';
import { morphOverlays, morphPairs, type Pair } from './morph.ts';
import {
  atMoment,
  blurred,
  inPixels,
  joinDrawings,
  MotionPen,
  type Moving,
  type MovingLook,
  number,
  scaled,
  seenIn,
  translated,
} from './parts.ts';
import { drawScene, type SceneOptions } from './scene.ts';
import { type Located, locate } from './scenes.ts';
import { type TransitionBar, type TransitionPlan, transPlan } from './transitions.ts';

type Video = Pick<DesignDocument, 'pages' | 'video'>;

/** A whole scene within the frame of the video. */
export interface ShownScene {
  /**
   * The index in the pages of the document. It also goes into the ids of the drawing, which keeps
   * two scenes in one frame apart.
   */
  readonly i: number;
  readonly moment: SceneMoment;
  readonly op: number;
  /** The scale about the middle of the frame; `x` is how far the scene is moved across. */
  readonly size: number;
  /**
   * In units of the page; below 0 is to the left.
   */
  readonly x: number;
  readonly blur: number;
  readonly clip?: TransitionPlan['inClip'];
  /** The scene stands ready, and does not show. */
  readonly isGone?: boolean;
}

/** All that shows at a time of a video. */
export interface VideoMoment {
  /** One, or two while one leads to the other; the later one lies above. */
  readonly scenes: readonly ShownScene[];
  /**
   * Only the first two are drawn.
   */
  readonly bars: readonly TransitionBar[];
  readonly white: number;
  readonly caption: CaptionLine | undefined;
}

/**
 * The first page sets the size for the whole video. Without pages it is 1 by 1, never 0.
 */
export const videoSize = ({ pages: [first] }: Pick<DesignDocument, 'pages'>): { w: number; h: number } => ({
  w: first?.w ?? 1,
  h: first?.h ?? 1,
});

export function frameAt(document: Video, time: number): VideoMoment {
  const at = locate(document, time);
  const caption = captionAt(document, time);
  // Without a scene there is nothing to place, but the caption is still handed on.
  if (!at) return { scenes: [], bars: [], white: 0, caption };
  const flow = camFlow(document, at);
  const fps = document.video?.fps ?? 30;
  const now: SceneMoment = { lt: at.lt, dur: at.dur, fps, noExit: at.keep, cam: flow };
  const scene = { i: at.i, moment: now, op: 1, size: 1, x: 0, blur: 0 };
  if (!at.from) return { scenes: [scene], bars: [], white: 0, caption };
  // The scene that goes is held at its last moment, with exits off. Otherwise things with an exit
  // would already have left, and the transition would start from a scene without them. Both scenes
  // get the same camera, so the picture does not jump between them.
  const before: SceneMoment = { lt: at.from.dur, dur: at.from.dur, fps, noExit: true, cam: flow };
  const old = { ...scene, i: at.from.i, moment: before };
  // The order matters: a transition replaces the empty bars and the white only where it has its
  // own.
  return { bars: [], white: 0, ...inTransition(document, at, old, scene), caption };
}

function inTransition(
  { pages }: Video,
  at: Located,
  old: ShownScene,
  fresh: ShownScene,
): Pick<VideoMoment, 'scenes'> & Partial<VideoMoment> {
  const [before, scene] = [pages[old.i] as DesignPage, pages[fresh.i] as DesignPage];
  const { w, h } = videoSize({ pages });
  const { fx = '', k: progress = 0 } = at.from ?? {};
  // Eased once, here. The zoom and the plans below get the plain progress instead; zoomTrans eases
  // it itself, and k would be eased twice there.
  const k = transK(progress);
  switch (fx) {
    case 'fade':
      // The old scene stays opaque below. If both were faded, what lies behind the video would
      // shine through halfway.
      return { scenes: [old, { ...fresh, op: k }] };
    case 'slide':
      // Both move by the same amount, so their edges stay together: with k at 0.25 and a width of
      // 1000, they stand at -250 and 750.
      return {
        scenes: [
          { ...old, x: -k * w },
          { ...fresh, x: (1 - k) * w },
        ],
      };
    case 'zoom': {
      const { inS, inOp, outS } = zoomTrans(progress);
      return {
        scenes: [
          { ...old, size: outS },
          { ...fresh, op: inOp, size: inS },
        ],
      };
    }
    // The scenes stay in place while the overlays move their elements: shared ones travel, the
    // others fade, and the new ground comes in with k.
    case 'morph': {
      const overlays = morphOverlays(pairsOf(before, scene), k);
      return {
        scenes: [
          { ...old, moment: { ...old.moment, mo: overlays.old } },
          { ...fresh, moment: { ...fresh.moment, mo: overlays.fresh, bgOp: k } },
        ],
      };
    }
    // Other names are left to transPlan. What a plan leaves out gets a neutral value, and with
    // "show" it can ask for one scene alone.
    default: {
      const plan = transPlan(fx, progress, w, h, scene.trans, scene);
      const { outTx = 0, inTx = 0, blur = 0, inClip: clip, show, bars = [], white = 0 } = plan;
      const goes = { ...old, x: outTx, blur };
      const comes = { ...fresh, x: inTx, blur, ...(clip && { clip }) };
      return { scenes: show === 'old' ? [goes] : show === 'new' ? [comes] : [goes, comes], bars, white };
    }
  }
}

/**
 * Kept by the page that comes, with one entry each, and given up with the page. The count of
 * loaded fonts is part of the check, since new fonts can change how texts are laid out and so
 * which elements look alike.
 */
const known = new WeakMap<DesignPage, { readonly before: DesignPage; readonly loads: number; readonly pairs: readonly Pair[] }>();

/** What two scenes share, as it is drawn. They are the same objects in all frames of a transition. */
function pairsOf(before: DesignPage, scene: DesignPage): readonly Pair[] {
  const last = known.get(scene);
  if (last?.before === before && last.loads === fontLoads()) return last.pairs;
  const pairs = morphPairs(arrangedPage(before), arrangedPage(scene));
  known.set(scene, { before, loads: fontLoads(), pairs });
  return pairs;
}

/** One scene of a video, in the frame. It moves as a whole, and hides while it does not show. */
export function drawShown(document: Video, shown: ShownScene, options: SceneOptions = {}): Moving<VideoMoment> {
  const scene = document.pages[shown.i] as DesignPage;
  const prefix = `${options.prefix ?? 'v'}${shown.i}`;
  const content = drawScene(scene, shown.moment, { ...options, prefix });
  const pen = new MotionPen<ShownScene>(`${prefix}-t`, shown);
  const { w, h } = videoSize(document);
  // Scaling starts at the top left corner, so half of the lost size is added to the place. At size
  // 0.82 and width 1000, the scene reaches from 90 to 910.
  const look = ({ op, size, x, blur, isGone }: ShownScene): MovingLook => ({
    transform: `${translated(x + (w * (1 - size)) / 2, (h * (1 - size)) / 2)} ${scaled(size)}`,
    opacity: number(op),
    filter: blurred(blur),
    visibility: isGone ? 'hidden' : 'visible',
  });
  // The first scene has nothing before it, so its transition is ignored. The clip goes around the
  // moving group and thus stays fixed to the frame.
  const group = inClip({ w, h }, shown.i > 0 ? scene.trans?.fx : '', pen.group('s', look, content.markup), pen);
  // For frames without this scene. It keeps the moment it was drawn with, and is only hidden.
  const gone: ShownScene = { i: shown.i, moment: shown.moment, op: 1, size: 1, x: 0, blur: 0, isGone: true };
  const whole = joinDrawings(
    group,
    pen.done(group),
    seenIn(content, ({ moment }: ShownScene) => moment),
  );
  // The content reads a SceneMoment, the group a ShownScene; here both are led back to the
  // VideoMoment that callers have.
  return seenIn(whole, ({ scenes }: VideoMoment) => scenes.find(({ i }) => i === shown.i) ?? gone);
}

/** Some transitions open an outline, in which the scene shows. */
function inClip({ w, h }: { w: number; h: number }, fx: string | undefined, content: Markup, pen: MotionPen<ShownScene>): Markup {
  if (fx !== 'circle' && fx !== 'split') return content;
  const look = ({ clip }: ShownScene): MovingLook => {
    if (clip?.kind === 'circle') return { r: inPixels(clip.r) };
    const { x, w: width } = clip?.kind === 'rect' ? clip : { x: 0, w };
    // Without a clip the outline is larger than needed or just the frame, so that it cuts nothing
    // off.
    return fx === 'circle' ? { r: inPixels(Math.hypot(w, h)) } : { x: inPixels(x), width: inPixels(width) };
  };
  const outline = fx === 'circle' ? pen.part('circle', 'no', look, { cx: w / 2, cy: h / 2 }) : pen.part('rect', 'no', look, { height: h });
  const id = `${pen.prefix}n`;
  return joinMarkup([
    tag('defs', {}, tag('clipPath', { id }, outline)),
    pen.group('c', ({ clip }) => ({ 'clip-path': clip ? `url(#${id})` : 'none' }), content),
  ]);
}

/** What lies over the scenes: the bars and the flash of transitions, and the captions. */
export function drawOver(document: Video, frame: VideoMoment, prefix = 'v'): Moving<VideoMoment> {
  const { w, h } = videoSize(document);
  const pen = new MotionPen<VideoMoment>(`${prefix}-o`, frame);
  const barAt =
    (index: number) =>
    ({ bars }: VideoMoment): MovingLook => {
      // A bar that is not in use waits outside: it is 1.4 widths wide, so from -2 widths it ends
      // at -0.6.
      const { x = -2 * w, color = '#000000' } = bars[index] ?? {};
      return { x: inPixels(x), fill: color };
    };
  const { capStyle } = document.video ?? {};
  const caption = ({ caption: line }: VideoMoment) => (line ? drawCaption(line, w, h, capStyle) : none);
  // Both bars are always drawn, which keeps the markup the same for all frames. Captions come
  // last, so neither bars nor the flash cover them.
  return pen.done(
    joinMarkup([
      ...[0, 1].map((index) => pen.part('rect', `b${index}`, barAt(index), { width: w * 1.4, height: h })),
      pen.part('rect', 'w', ({ white }) => ({ opacity: number(white) }), { width: w, height: h, fill: '#ffffff' }),
      document.video?.captions ? pen.written('c', ({ caption: line }) => JSON.stringify(line) ?? '', caption) : none,
    ]),
  );
}

/** What stands within an SVG to show the video at a time. @public */
export function frameInner(document: Video, time: number, options: SceneOptions = {}): Markup {
  const frame = frameAt(document, time);
  const { w, h } = videoSize(document);
  const id = `${options.prefix ?? 'v'}-tk`;
  // Scenes that slide or grow reach beyond the frame, so all is cut at its edges.
  return joinMarkup([
    tag('defs', {}, tag('clipPath', { id }, tag('rect', { width: w, height: h }))),
    tag(
      'g',
      { 'clip-path': `url(#${id})` },
      ...frame.scenes.map((shown) => atMoment(drawShown(document, shown, options), frame)),
      atMoment(drawOver(document, frame, options.prefix), frame),
    ),
  ]);
}
