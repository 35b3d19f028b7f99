/*
 * Turns values of unknown shape into the typed settings for motion, sound, video and the look of
 * pictures. Each exported cleaner builds a new object from the fields it knows and answers
 * undefined when nothing usable remains, so other fields do not get through. Choices are checked
 * against the lists at the top, and numbers are defaulted and clamped on the way. A default choice
 * is often left out of the result, so a missing field carries meaning for whoever reads it.
 */
import { clamp } from '../../clamp.ts';
import { isRecord } from '../../plain-data.ts';
import { isColor } from './colors.ts';
import { listUpTo, readNumber, rounded, someText } from './fields.ts';
import { castId } from './ids.ts';

/** What moves an element of a video, and what leads from scene to scene. */
export const ANIM = {
  enter: [
    'fade',
    'rise',
    'drop',
    'slide-left',
    'slide-right',
    'zoom',
    'pop',
    'flip',
    'blur',
    'iris',
    'wipe',
    'mask',
    'bar',
    'draw',
    'count',
    'type',
    'letters',
    'words',
    'track',
  ],
  emph: ['drift', 'float', 'pulse', 'spin', 'wiggle', 'bounce'],
  exit: ['fade', 'rise', 'drop', 'slide-left', 'slide-right', 'zoom', 'pop', 'blur', 'iris', 'wipe'],
  trans: ['none', 'fade', 'slide', 'zoom', 'circle', 'split', 'whip', 'blocks', 'flash', 'morph'],
  ease: ['smooth', 'snappy', 'bouncy', 'linear'],
} as const satisfies Record<string, readonly string[]>;

/**
 * The first style is the default: cleanVideo stores only the later ones, so the order matters.
 */
export const CAPTION_STYLES = ['band', 'highlight', 'pop'] as const;
/** The voices that can read a text aloud. Unless the user chooses, it is the first one. */
export const VOICES = ['anna', 'ben', 'clara', 'david', 'emma', 'frank'] as const;

const CAMERA_MOVES = ['push-in', 'push-out', 'pan-left', 'pan-right'] as const;

export interface Motion {
  fx: string;
  dur: number;
  ease?: string;
}
export interface ElementEntrance extends Motion {
  at: number;
  /** The value from which a number counts. */
  from?: number;
  color?: string;
}
export interface Anim {
  in?: ElementEntrance;
  emph?: Motion;
  out?: Motion;
}
export interface Transition {
  fx: string;
  dur: number;
  color?: string;
}
export interface CameraMove {
  fx: (typeof CAMERA_MOVES)[number];
  amt?: number;
}
export interface Voice {
  text: string;
  at: number;
  src?: string;
  /**
   * Zero when there is a recording whose length could not be read; missing when there is no
   * recording.
   */
  dur?: number;
  /** What the recording says. */
  said?: string;
  words?: [start: number, end: number, word: string][];
}
export interface Music {
  src: string;
  dur: number;
  vol: number;
  duck: boolean;
  name?: string;
  prompt?: string;
}
export interface VideoSettings {
  fps: 24 | 25 | 30 | 60;
  music?: Music;
  voice?: { id: string; vol: number };
  captions?: true;
  capStyle?: string;
}
/** How the pictures that AI makes for a page look, and who comes back in them. */
export interface PictureLook {
  style?: string;
  /**
   * At most four, each id once. A drawing in `ref` belongs to the exact description beside it.
   */
  cast?: { id: string; description: string; ref?: string }[];
}

/**
 * Volumes pass through here too, not only times. An unreadable value becomes `initial`, and one
 * out of range moves to the nearer limit: a motion of 15 with limits 0.1 and 10 lasts 10.
 */
const seconds = (value: unknown, initial: number, least: number, most: number) => rounded(clamp(readNumber(value) ?? initial, least, most));

const isIn = (values: readonly string[], value: unknown): value is string => typeof value === 'string' && values.includes(value);

/** A sound lies on the web, or below the service's own address. */
const soundAddress = (value: unknown) => {
  const address = typeof value === 'string' ? value.trim() : '';
  // "/a.mp3" passes but "//host/a.mp3" does not, because a browser takes two leading slashes for
  // another host. An address that is too long is refused rather than cut, since a shortened one
  // would lead elsewhere.
  return /^(?:https:\/\/[^/\s]|\/(?!\/))[^\s"'<>\\]*$/i.test(address) && address.length <= 2000 ? address : undefined;
};

export function cleanAnim(value: unknown): Anim | undefined {
  if (!isRecord(value)) return undefined;
  const [enter, emph, out] = [cleanMotion(value.in, ANIM.enter), cleanMotion(value.emph, ANIM.emph), cleanMotion(value.out, ANIM.exit)];
  if (!enter && !emph && !out) return undefined;
  // The cast holds because `enter` exists only when cleanMotion found a record in `value.in`.
  return { ...(enter && { in: cleanEntrance(enter, value.in as object) }), ...(emph && { emph }), ...(out && { out }) };
}

function cleanMotion(value: unknown, effects: readonly string[]): Motion | undefined {
  if (!isRecord(value) || !isIn(effects, value.fx)) return undefined;
  const dur = seconds(value.dur, 0.6, 0.1, 10);
  // "smooth" is not stored, and neither is an unknown easing, so a missing `ease` stands for both.
  return { fx: value.fx, dur, ...(isIn(ANIM.ease, value.ease) && value.ease !== 'smooth' && { ease: value.ease }) };
}

function cleanEntrance(motion: Motion, given: { at?: unknown; from?: unknown; color?: unknown }): ElementEntrance {
  // Only "count" has a starting number. The test against undefined further down keeps a start of
  // 0.
  const from = motion.fx === 'count' && given.from !== '' ? readNumber(given.from) : undefined;
  return {
    ...motion,
    at: seconds(given.at, 0, 0, 120),
    ...(from !== undefined && { from: rounded(clamp(from, -1e9, 1e9)) }),
    ...(motion.fx === 'bar' && isColor(given.color) && { color: given.color.trim() }),
  };
}

export function cleanTrans(value: unknown): Transition | undefined {
  if (!isRecord(value) || !isIn(ANIM.trans, value.fx)) return undefined;
  const color = value.fx === 'blocks' && isColor(value.color) ? { color: value.color.trim() } : {};
  return { fx: value.fx, dur: seconds(value.dur, 0.5, 0.1, 2), ...color };
}

export function cleanCam(value: unknown): CameraMove | undefined {
  // Searching the list instead of calling isIn gives `fx` the narrow type that CameraMove asks
  // for, not just string.
  const fx = isRecord(value) ? CAMERA_MOVES.find((move) => move === value.fx) : undefined;
  if (!fx) return undefined;
  const amt = readNumber((value as Record<string, unknown>).amt);
  return { fx, ...(amt !== undefined && { amt: rounded(clamp(amt, 0, 10)) }) };
}

export function cleanVo(value: unknown): Voice | undefined {
  if (!isRecord(value)) return undefined;
  const [text = '', src] = [someText(600)(value.text), soundAddress(value.src)];
  if (!text && !src) return undefined;
  const voice: Voice = { text, at: seconds(value.at, 0.3, 0, 60) };
  // Length, spoken text and word times describe a recording, so without one they are dropped.
  if (!src) return voice;
  // Cut before cleaning, so entries after the 400th are not looked at even when earlier ones are
  // rejected.
  const words = listUpTo(cleanWord, 400)(Array.isArray(value.words) ? value.words.slice(0, 400) : []);
  return {
    ...voice,
    src,
    dur: seconds(value.dur, 0, 0, 120),
    ...(value.said === text && { said: text }),
    ...(words.length > 0 && { words }),
  };
}

function cleanWord(value: unknown): [number, number, string] | undefined {
  if (!Array.isArray(value) || typeof value[2] !== 'string') return undefined;
  const start = seconds(value[0], 0, 0, 120);
  // The start serves as both default and lower limit of the end, so no word ends before it begins:
  // 2 and 1 become 2 and 2.
  return [start, seconds(value[1], start, start, 120), value[2].slice(0, 40)];
}

export function cleanVideo(value: unknown): VideoSettings | undefined {
  if (!isRecord(value)) return undefined;
  // 30 is missing from the list because it is the fallback: 29 becomes 30 too.
  const fps = ([24, 25, 60] as const).find((rate) => rate === readNumber(value.fps)) ?? 30;
  const [music, { voice, capStyle }] = [cleanMusic(value.music), value];
  // An unknown voice falls back to the first, but this id is used only if `voice` is a record;
  // otherwise the setting stays out.
  const id = isRecord(voice) && isIn(VOICES, voice.id) ? voice.id : VOICES[0];
  return {
    fps,
    ...(music && { music }),
    ...(isRecord(voice) && { voice: { id, vol: seconds(voice.vol, 1, 0, 1) } }),
    ...(value.captions === true && { captions: true }),
    ...(isIn(CAPTION_STYLES.slice(1), capStyle) && { capStyle }),
  };
}

function cleanMusic(value: unknown): Music | undefined {
  const src = isRecord(value) ? soundAddress(value.src) : undefined;
  if (!isRecord(value) || !src) return undefined;
  const [name, prompt] = [someText(80)(value.name), someText(300)(value.prompt)];
  return {
    src,
    dur: seconds(value.dur, 0, 0, 3600),
    vol: seconds(value.vol, 0.6, 0, 1),
    duck: value.duck !== false,
    ...(name && { name }),
    ...(prompt && { prompt }),
  };
}

export function cleanLook(value: unknown): PictureLook | undefined {
  if (!isRecord(value)) return undefined;
  const [style, taken] = [someText(400)(value.style), new Set<string>()];
  const cast = listUpTo((member: unknown) => {
    if (!isRecord(member)) return undefined;
    const [id, description] = [castId(member.id) || castId(member.name), someText(400)(member.description)];
    // The id is claimed only after this check, so an entry without a description does not block a
    // later one with the same id. Of two complete entries the first wins.
    if (!id || taken.has(id) || !description) return undefined;
    taken.add(id);
    const ref = typeof member.ref === 'string' && /^https?:\/\//.test(member.ref) ? { ref: member.ref.slice(0, 2000) } : {};
    return { id, description, ...ref };
  }, 4)(value.cast);
  return style || cast.length > 0 ? { ...(style && { style }), ...(cast.length > 0 && { cast }) } : undefined;
}
