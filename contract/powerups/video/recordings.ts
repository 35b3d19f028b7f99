import { clamp } from '../../clamp.ts';
import { isRecord } from '../../plain-data.ts';
import { elementsWithNewIds, takenIds } from '../design/copies.ts';
import { cleanPage, type DesignDocument, pageOf } from '../design/document.ts';
import { cleanEl, type DesignElement, type ElementOf } from '../design/elements.ts';
import { rounded } from '../design/fields.ts';
import { guid, safeId } from '../design/ids.ts';
import { pageRoom } from '../design/pages.ts';
import { hasRecording, sceneDur } from './document.ts';

export type ClipElement = ElementOf<'clip'>;

/** A recording that comes into a video: where it lies, and what is known of it. */
export interface Recorded {
  readonly src: string;
  readonly poster?: string | null;
  readonly w?: number;
  readonly h?: number;
  /** In seconds. */
  readonly dur?: number;
  /** The address of what the pointer did in it. */
  readonly eventsUrl?: string | null;
  readonly title?: string | null;
  /** The times at which the picture comes nearer, and where. */
  readonly zooms?: ClipElement['zooms'];
  readonly screen?: ClipElement['screen'];
}

/** The longest scene, in seconds. */
const longest = 120;

/** How long a recording plays; 0 while that is not known. */
export const clipLength = ({ trim, vdur = 0 }: Pick<ClipElement, 'trim' | 'vdur'>): number => (trim ? trim[1] - trim[0] : vdur);

/** How long a scene plays that shows all of it. */
export const lengthFor = (clip: Pick<ClipElement, 'trim' | 'vdur'>): number => rounded(Math.min(longest, clipLength(clip)), 1);

/** The elements among these that need scenes of their own, as the one that shows has its recording. */
export function clipsApart(document: DesignDocument, els: unknown): readonly unknown[] {
  const scene = pageOf(document);
  const isClip = (element: unknown) => isRecord(element) && element.type === 'clip' && Boolean(element.src);
  return scene && hasRecording(scene) && Array.isArray(els) ? els.filter(isClip) : [];
}

/** Gives each recording a scene after the one that shows, and shows the first. Answers its element; nothing where there is no room. */
export function addScenesFor(document: DesignDocument, clips: readonly unknown[]): readonly string[] {
  const scene = pageOf(document);
  if (!scene || clips.length === 0 || !pageRoom(document, clips.length)) return [];
  const { w, h, bg } = scene;
  const added = elementsWithNewIds(clips, takenIds(document)).map((clip) =>
    cleanPage({ id: guid(), w, h, bg, dur: lengthOfScene(clip as ClipElement, sceneDur(scene)), els: [clip] }),
  );
  document.pages.splice(++document.page, 0, ...added);
  return added[0]?.els.map(({ id }) => id) ?? [];
}

/** The length of a new scene for a recording; one that does not tell its length takes `other`. */
export const lengthOfScene = (clip: Pick<ClipElement, 'trim' | 'vdur'>, other: number): number =>
  clamp(rounded(clipLength(clip) || other, 1), 1, longest);

/** Zooms stay where they are in the recording when it begins later, and as deep as all of them are to be. */
export function keepZooms(before: DesignElement | undefined, clip: DesignElement): void {
  if (clip.type !== 'clip' || before?.type !== 'clip' || !clip.zooms) return;
  const depth = clip.screen?.depth;
  if (depth && depth !== before.screen?.depth) clip.zooms = clip.zooms.map((zoom) => ({ ...zoom, s: depth }));
  const way = (before.trim?.[0] ?? 0) - (clip.trim?.[0] ?? 0);
  // Zooms after a new end stay: they show again once that is taken back.
  if (way === 0) return;
  const length = clipLength(clip) || Number.POSITIVE_INFINITY;
  clip.zooms = clip.zooms
    .map((zoom) => ({ ...zoom, t0: rounded(zoom.t0 + way, 3), t1: rounded(zoom.t1 + way, 3) }))
    .filter(({ t0, t1 }) => t1 > 0 && t0 < length);
  if (clip.zooms.length === 0) delete clip.zooms;
}

/** Creates the element of a recording that comes into a video, on a dark ground. What a browser has told of the pointer shows. */
export function clipOf(recorded: Recorded, box: object): ClipElement | undefined {
  const { src, poster, w = 0, h = 0, dur, eventsUrl: events, title: name, zooms } = recorded;
  const screen = { chrome: 'none', bg: '#111418', ...(events && { zoom: true, ripple: true }), ...recorded.screen };
  const size = w > 0 && h > 0 ? { vw: w, vh: h } : {};
  return cleanEl({ type: 'clip', src, poster, ...box, ...size, vdur: dur || undefined, events, name, zooms, screen }) as
    | ClipElement
    | undefined;
}

// Recordings that an answer of the AI names by their addresses on the web

export interface WebClip {
  readonly id: string;
  readonly url: string;
}

/** Leaves empty places for them in what the AI has made, and answers where each is to come from. */
export function takeWebClips(made: unknown): readonly WebClip[] {
  const pages = isRecord(made) ? (Array.isArray(made.pages) ? made.pages : [made]) : [];
  const els = pages.flatMap((page) => (isRecord(page) && Array.isArray(page.els) ? page.els : [])).filter(isRecord);
  const ids = els.map(({ id }) => id);
  const found: WebClip[] = [];
  for (const element of els) {
    const [, url] = (element.type === 'clip' && /^web::(https:\/\/\S+?)(?:::.*)?$/is.exec(String(element.src).trim())) || [];
    if (!url) continue;
    // Scenes that were written one by one call theirs the same.
    const isItsOwn = ids.indexOf(element.id) === ids.lastIndexOf(element.id);
    if (!safeId(element.id) || !isItsOwn) element.id = `webclip${found.length + 1}${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;
    element.src = '';
    found.push({ id: String(element.id), url });
  }
  return found;
}

/** What was fetched comes into its place: one that covers the scene is filled, and any other holds all of it. */
export function placeWebClip(document: DesignDocument, id: string, { src, poster, w = 0, h = 0, dur, title }: Recorded): boolean {
  const scene = document.pages.find(({ els }) => els.some((element) => element.id === id));
  const at = scene?.els.findIndex((element) => element.id === id) ?? -1;
  const old = scene?.els[at];
  if (!scene || old?.type !== 'clip') return false;
  const [vw, vh] = w > 0 && h > 0 ? [w, h] : [1280, 720];
  const isFull = old.w * old.h >= 0.8 * scene.w * scene.h;
  const scale = (isFull ? Math.max : Math.min)(old.w / vw, old.h / vh);
  const [width, height] = [vw * scale, vh * scale];
  const box = { x: old.x + (old.w - width) / 2, y: old.y + (old.h - height) / 2, w: width, h: height };
  const whole = Object.fromEntries(Object.entries(box).map(([side, length]) => [side, Math.round(length)]));
  const look = isFull ? { radius: 0, shadow: 0 } : { radius: 12, shadow: 0.25 };
  const screen = { pad: 0, ...look, chrome: 'none', ripple: false, zoom: false, cursor: 0, bg: '#111418' };
  const next = cleanEl({ ...old, ...whole, src, poster, vw, vh, vdur: dur || undefined, screen, name: title || old.name });
  if (next) scene.els[at] = next;
  return next !== undefined;
}
