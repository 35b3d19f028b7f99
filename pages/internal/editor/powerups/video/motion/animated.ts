/*
 * Turns a video into one SVG whose motion is written as CSS keyframes. It picks the moments worth
 * sampling, works out the frame at each, and asks every moving part of a drawing how it looks in
 * them. The pages and what lies over them add their rules to one shared list while they are drawn,
 * so the style element can only be put together after both.
 */
import type { DesignDocument } from '#contract/powerups/design.ts';
import type { DrawingContext } from '../../design/drawing/drawing.ts';
import { joinMarkup, type Markup, tag, wordsMarkup } from '../../design/drawing/markup.ts';
import { drawOver, drawShown, frameAt, type VideoMoment, videoSize } from './frame.ts';
import { type KeyFrameSample, keyFrames } from './key-frames.ts';
import { fillMarkup, type Moving } from './parts.ts';
import { scenes, total } from './scenes.ts';
import { cutOf } from './transitions.ts';

export interface AnimatedOptions {
  /** False plays once, and then the last frame stays. */
  readonly loop?: boolean;
  /** Starts all ids, so that several can stand in one document. */
  readonly prefix?: string;
  /** Style rules with the faces of the texts. */
  readonly fontCss?: string;
  readonly previews?: DrawingContext['previews'];
  readonly title?: string;
}

/** In seconds, how far apart two frames are between which the picture changes at once. */
const instant = 0.0005;

/** A whole SVG that plays a video by itself, in any browser and without a script. */
export function animatedSvg(document: Pick<DesignDocument, 'pages' | 'video'>, options: AnimatedOptions = {}): string {
  const { loop = true, prefix = 'v', fontCss = '', previews, title } = options;
  // Never zero, because sample times are divided by it.
  const length = Math.max(0.1, total(document));
  const frames = timesOf(document).map((time) => ({ time, frame: frameAt(document, time) }));
  const rules: string[] = [];
  const play = `${length}s linear ${loop ? 'infinite' : '1'} both`;
  const move = (drawing: Moving<VideoMoment>, shown: typeof frames): Markup => {
    // Places are shares of the whole video, so second 3 of 12 becomes 0.25. All animations last
    // equally long and therefore stay in step.
    const sampled = (ask: (frame: VideoMoment) => string): KeyFrameSample[] =>
      shown.map(({ time, frame }) => ({ at: time / length, value: ask(frame) }));
    const animate = (id: string, tracks: Readonly<Record<string, readonly KeyFrameSample[]>>, timing = play) => {
      const names = Object.entries(tracks).flatMap(([property, samples]) => {
        const steps = keyFrames(property, samples);
        if (!steps) return [];
        // The list grows with each rule, so a name is not used twice, even by different pages.
        const name = `${prefix}-k${rules.length}`;
        rules.push(`@keyframes ${name}{${steps}}`);
        return `${name} ${timing}`;
      });
      // All animations of an element go into one declaration, since a second one for the same id
      // would replace the first.
      if (names.length > 0) rules.push(`#${id}{animation:${names.join()}}`);
    };
    for (const { id, look } of drawing.parts) {
      const looks = new Map(shown.map(({ frame }) => [frame, look(frame)]));
      // The first frame decides which properties are animated; one that is missing in a later
      // frame counts as empty text there.
      const properties = Object.keys(looks.values().next().value ?? {});
      animate(id, Object.fromEntries(properties.map((name) => [name, sampled((frame) => looks.get(frame)?.[name] ?? '')])));
    }
    return fillMarkup(drawing, ({ id, key, draw }) => {
      const keys = sampled(key);
      // Content that is redrawn cannot glide from one state to the next, so each distinct key gets
      // its own drawing, laid over the others. Keys a, a, b give two groups with the opacities 1,
      // 1, 0 and 0, 0, 1.
      const variants = new Map(shown.map(({ frame }, index) => [keys[index]?.value ?? '', frame]));
      return joinMarkup(
        Array.from(variants.entries(), ([variant, frame], index) => {
          const own = `${id}f${index}`;
          const samples = keys.map(({ at, value }) => ({ at, value: value === variant ? '1' : '0' }));
          // Steps hold a value until the next keyframe; a linear timing would fade the variants
          // into each other.
          animate(own, { opacity: samples }, play.replace('linear', 'steps(1,end)'));
          return tag('g', { id: own, opacity: samples[0]?.value }, draw(frame, `${own}-`));
        }),
      );
    });
  };
  const drawn = document.pages.flatMap((_, i) => {
    const isShown = ({ frame }: (typeof frames)[number]) => frame.scenes.some((scene) => scene.i === i);
    // A page that no frame shows gives -1 here, and is then left out.
    const [first, last] = [frames.findIndex(isShown), frames.findLastIndex(isShown)];
    const shown = frames[first]?.frame.scenes.find((scene) => scene.i === i);
    if (!shown) return [];
    // Before and after that it only hides.
    const around = [...new Set([0, first - 1, last + 1, frames.length - 1])].filter((at) => at >= 0 && at < frames.length);
    const seen = frames.filter((_frame, at) => (at >= first && at <= last) || around.includes(at));
    return move(drawShown(document, shown, { prefix, placeholders: false, ...(previews && { previews }) }), seen);
  });
  // There is always a first frame, because the end of the video is among the times even without
  // scenes.
  const over = move(drawOver(document, frames[0]?.frame as VideoMoment, prefix), frames);
  const { w, h } = videoSize(document);
  const clip = `${prefix}-tk`;
  return tag(
    'svg',
    {
      xmlns: 'http://www.w3.org/2000/svg',
      'xmlns:xlink': 'http://www.w3.org/1999/xlink',
      width: w,
      height: h,
      viewBox: `0 0 ${w} ${h}`,
    },
    ...(title ? [tag('title', {}, wordsMarkup(title))] : []),
    tag('style', {}, wordsMarkup(fontCss + rules.join(''))),
    tag('defs', {}, tag('clipPath', { id: clip }, tag('rect', { width: w, height: h }))),
    tag('g', { 'clip-path': `url(#${clip})` }, ...drawn, over),
  );
}

/** The frames of each scene from its start on, and the moments right before and at each change that is none of degrees. */
function timesOf(document: Pick<DesignDocument, 'pages' | 'video'>): number[] {
  const fps = document.video?.fps ?? 30;
  const times = scenes(document).flatMap(({ t0, dur, trans }) => {
    if (dur === 0) return [];
    // What moves fast would otherwise take a straight way between two frames.
    const [steps, mostSteps] = [2, 4];
    // Steps are quarters of a frame; outside a transition only every second one stays. At 30 fps,
    // a scene of 2 seconds with a transition of 0.5 has 60 + 90 of its 240 steps.
    const frames = Array.from({ length: Math.ceil(dur * fps * mostSteps) }, (_, step) => step)
      .filter((step) => step % (mostSteps / steps) === 0 || step / mostSteps / fps < (trans?.dur ?? 0))
      .map((step) => t0 + step / mostSteps / fps);
    const cut = trans && cutOf[trans.fx];
    const changes = trans ? [trans.dur, ...(cut ? [cut * trans.dur] : [])] : [];
    // Two samples half a millisecond apart keep a jump sharp, as the way between them is too short
    // to be seen.
    return [...frames, ...changes.flatMap((at) => [t0 + at - instant, t0 + at]), t0 + dur - instant];
  });
  // The order matters: the first and last frame of a page are found by their index.
  return [...new Set([...times, total(document)])].sort((one, other) => one - other);
}
