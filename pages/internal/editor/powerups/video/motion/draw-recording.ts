import { crossOriginOf } from '#common/media/picture-address.ts';
import type { Point } from '#common/utils/geometry.ts';
import { clipLayout } from '#contract/powerups/design.ts';
import type { ClipElement } from '#contract/powerups/video.ts';
import { clipBackdrop } from '../../design/drawing/clips.ts';
import { type DrawingContext, idOf } from '../../design/drawing/drawing.ts';
import { elSvg } from '../../design/drawing/element.ts';
import { joinMarkup, type Markup, none, tag } from '../../design/drawing/markup.ts';
import { mediaAddress } from '../media-address.ts';
import type { SceneMoment } from './element.ts';
import { type MotionPen, scaled, translated } from './parts.ts';
import { CURSOR_PATH, camera, cameraMatrix, clipTime, cursor, type EventTrack, RIPPLE, ripples } from './recordings.ts';

/** What shows recordings as they play, and not only their first pictures. */
export interface Screens {
  /** Leaves a `<video>` in its place, with the id of the element in `data-clip`. An empty one is for code that reads the file otherwise. */
  readonly hasVideos?: boolean | 'empty';
  /** The tracks by the addresses that elements name in `events`. */
  readonly tracks?: ReadonlyMap<string, EventTrack>;
}

/** A recording that comes nearer, with the pointer drawn over it. */
export function drawRecording(
  clip: ClipElement,
  drawing: DrawingContext,
  pen: MotionPen<SceneMoment>,
  { hasVideos, tracks }: Screens,
): Markup {
  const { id, x, y, w, h, rot, op, src, events = '', zooms, screen } = clip;
  const track = tracks?.get(events);
  const plays = hasVideos && src;
  const pointer = (track: EventTrack) => {
    const draw = ({ lt }: SceneMoment) => pointerAt(clip, track, lt);
    return pen.written(`${id}-p`, draw, draw);
  };
  const live = joinMarkup([plays ? videoOf(clip, drawing, hasVideos === 'empty') : none, track ? pointer(track) : none]);
  const turn = rot && `rotate(${rot} ${(x + w / 2).toFixed(2)} ${(y + h / 2).toFixed(2)})`;
  const comesNearer = screen?.zoom && zooms;
  const content = joinMarkup([
    // A sign to play it would show until the video is there.
    elSvg(comesNearer ? { ...clip, screen: { ...screen, bg: 'none' } } : clip, plays ? { ...drawing, placeholders: false } : drawing),
    live && tag('g', { transform: turn, opacity: op }, live),
  ]);
  if (!comesNearer) return content;
  const box = idOf(drawing, clip, 'zb');
  drawing.defs.push(tag('clipPath', { id: box }, tag('rect', { x, y, width: w, height: h })));
  const near = ({ lt }: SceneMoment) => {
    const { k, tx, ty } = cameraMatrix(clip, clipLayout(clip), camera(clip, clipTime(clip, lt) - (clip.trim?.[0] ?? 0)));
    return { transform: `${translated(tx, ty)} ${scaled(k)}` };
  };
  // The backdrop does not move, and shows where the recording has gone aside.
  const backdrop = tag('g', { transform: turn, opacity: op }, clipBackdrop(clip, drawing));
  return tag('g', { 'clip-path': `url(#${box})` }, backdrop, pen.group(`${id}-n`, near, content));
}

/** The recording itself, which somebody has to move to a time. */
export function videoOf(clip: ClipElement, drawing: DrawingContext, isEmpty = false): Markup {
  if (!clip.src) return none;
  const { x, y, w: width, h: height } = clipLayout(clip).video;
  const window = `url(#${idOf(drawing, clip, 'cc')})`;
  const src = mediaAddress(clip.src ?? '');
  const file = isEmpty ? {} : { src, crossorigin: crossOriginOf(src) ?? undefined, preload: 'auto', muted: '' };
  return tag(
    'foreignObject',
    { x, y, width, height, 'clip-path': window },
    tag('video', { 'data-clip': clip.id, width, height, ...file }, none),
  );
}

/** The pointer, and the rings about what was clicked. */
function pointerAt(clip: ClipElement, track: EventTrack, lt: number): Markup {
  const { video } = clipLayout(clip);
  const unit = video.w / track.w;
  const placeOf = ({ x, y }: Point) => ({ cx: video.x + x * video.w, cy: video.y + y * video.h });
  const rings = ripples(clip, track, lt).map(({ age, ...place }) => {
    const look = { r: unit * (8 + (26 * age) / RIPPLE), fill: 'none', stroke: '#1c7ce2', 'stroke-width': unit * 3 };
    return tag('circle', { ...placeOf(place), ...look, opacity: 1 - age / RIPPLE });
  });
  const pointer = cursor(clip, track, lt);
  if (!pointer) return joinMarkup(rings);
  const { cx, cy } = placeOf(pointer);
  const arrow = tag('path', {
    d: CURSOR_PATH,
    fill: '#111418',
    stroke: '#ffffff',
    'stroke-width': 1.4,
    'stroke-linejoin': 'round',
    transform: `translate(${cx.toFixed(2)} ${cy.toFixed(2)}) scale(${(unit * (clip.screen?.cursor ?? 1)).toFixed(4)})`,
  });
  return joinMarkup([...rings, arrow]);
}
