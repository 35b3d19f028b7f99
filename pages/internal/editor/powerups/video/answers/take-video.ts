import { isRecord } from '#contract/plain-data.ts';
import {
  cleanCam,
  cleanPage,
  contrast,
  type DesignDocument,
  type DesignPage,
  fillColor,
  guid,
  inkOn,
  isColor,
  mixHex,
} from '#contract/powerups/design.ts';
import {
  type DescribedScene,
  fromScenes,
  keepMedia,
  keepSound,
  lookOfScene,
  readVideo,
  takeWebClips,
  tidyGen,
  unstack,
  type VideoLook,
  type WebClip,
} from '#contract/powerups/video.ts';
import { readGenerated } from '#editor/components/base/GeneratingToolbar.ts';
import { fitText } from '../../design/drawing/text/fitting.ts';
import { fontSpecs, whenFonts } from '../../design/drawing/text/fonts.ts';
import type { DesignPageSize } from '../../design/library/builders.ts';
import { recolored } from '../../design/themes/recoloring.ts';
import { arrangeScene } from './arrange-scene.ts';

/** In milliseconds, until a video goes without its letters. */
const fontPatience = 3000;

/** What the AI has made: all of it, or with `isChange` what was there with some changes. */
export interface MadeVideo {
  readonly document: DesignDocument;
  readonly title: string;
  readonly isChange: boolean;
  /** What the music is to be like, that somebody still has to make. */
  readonly music: string;
  /** Recordings that are still to be fetched. */
  readonly clips: readonly WebClip[];
  /** Nothing is to be read aloud. */
  readonly isSilent: boolean;
}

export interface VideoReply {
  readonly generateddesign?: unknown;
  readonly modify?: unknown;
  readonly isSilent?: unknown;
}

/**
 * Makes a video of an answer, in the size of the present one. `before` is what was to be changed, which keeps its sounds and pictures.
 * Rejects with a sentence for the user where there is no video in the answer.
 */
export async function readVideoAnswer(
  { generateddesign, modify, isSilent }: VideoReply,
  present: DesignPageSize | undefined,
  before?: DesignDocument,
): Promise<MadeVideo> {
  const given = readGenerated(generateddesign, 'video');
  const listed = isRecord(given) && [given.scenes, given.pages].find(Array.isArray);
  if (!isRecord(given) || !listed) throw new Error("Couldn't make the video. Please try again.");
  const clips = takeWebClips({ pages: listed });
  const size = sizeOf(given) ?? present ?? sizeOf(listed[0]) ?? { w: 1920, h: 1080 };
  const { repaint } = given;
  const shown = lookOf(given.look, listed);
  const look = isLook(repaint) ? { ...shown, ...repaint } : shown;
  const own = new Map(listed.filter(isDescribed).map((scene) => [scene, guid()]));
  const arranged = () =>
    listed.map((scene, index) => (isDescribed(scene) ? { id: own.get(scene), ...arrangeScene(scene, size, look, index) } : scene));
  const isOwn = ({ id }: DesignPage) => [...own.values()].includes(id);
  // How wide the letters are says how large they can be.
  if (listed.some(isDescribed)) await whenFonts(fontSpecs(cleanPage({ els: arranged().flatMap(({ els }) => els ?? []) })), fontPatience);
  const made = fromScenes(
    Array.isArray(given.pages) ? { ...given, pages: withPages(arranged()) } : { ...given, ...size, scenes: arranged() },
  );
  const document = readVideo(made);
  if (document.pages.length === 0) throw new Error("Couldn't make the video. Please try again.");
  await whenFonts(fontSpecs({ els: document.pages.flatMap(({ els }) => els) }), fontPatience);
  if (look !== shown) document.pages = document.pages.map((page) => (isOwn(page) ? page : repainted(page, look, shown)));
  // By the ids of scenes that are to stand out.
  const grounds: Readonly<Record<string, unknown>> = Object(given.grounds);
  document.pages = document.pages.map((page) => onGround(page, grounds[page.id]));
  // What was only changed stays as its people have made it.
  const fresh = before && Array.isArray(given.pages) ? document.pages.filter(isOwn) : document.pages;
  if (before) for (const page of document.pages) if (!fresh.includes(page)) fitWritten(page, before);
  for (const page of fresh) {
    const heights = new Map(page.els.map(({ id, h }) => [id, h]));
    fitText(page, ({ id }) => heights.get(id) ?? 0);
    if (!isOwn(page)) unstack(page);
  }
  tidyGen(fresh, cleanCam);
  if (before) {
    keepMedia(document, before, new Set(clips.map(({ id }) => id)));
    keepSound(document, before);
  }
  return {
    document,
    title: typeof given.title === 'string' ? given.title.trim() : '',
    isChange: modify === true,
    music: String(Object(made).musicAsk ?? ''),
    clips,
    isSilent: isSilent === true,
  };
}

const isDescribed = (scene: unknown): scene is DescribedScene =>
  isRecord(scene) && typeof scene.layout === 'string' && typeof scene.heading === 'string' && !Array.isArray(scene.els);

/** Scenes that were added to a document, among its pages. */
const withPages = (scenes: readonly { readonly say?: unknown }[]): unknown[] =>
  scenes.map((scene, index) => {
    if (!('say' in scene)) return scene;
    const { say, ...page } = scene;
    return { ...page, ...(index === 0 && { trans: undefined }), ...(typeof say === 'string' && say.trim() && { vo: { text: say } }) };
  });

/** New words get about as much room as those had in whose place they stand, and what they reach makes way. */
function fitWritten(page: DesignPage, before: DesignDocument): void {
  const old = new Map(before.pages.flatMap(({ els }) => els.map((element) => [element.id, element])));
  const written = page.els.filter((element) => element.type === 'text' && element.text !== Reflect.get(old.get(element.id) ?? {}, 'text'));
  const heightOf = ({ id }: { readonly id: string }) => old.get(id)?.h ?? 0;
  fitText({ els: written }, heightOf);
  if (written.some((element) => element.h > heightOf(element) + 1)) unstack(page);
}

/** A scene in other colours. One that stood on the accent still does. */
function repainted(page: DesignPage, { ground, accent }: VideoLook, before: VideoLook): DesignPage {
  const [bg, other] = fillColor(page.bg) === before.ground ? [ground, accent] : [accent, ground];
  const ink = inkOn(bg);
  return recolored(page, { bg, surface: mixHex(bg, ink, 0.1), ink, muted: mixHex(ink, bg, 0.25), accent: other, accent2: other });
}

function onGround(page: DesignPage, ground: unknown): DesignPage {
  if (!isColor(ground)) return page;
  const before = lookOfScene(page);
  const accent = [before.accent, before.ground].find((color) => contrast(color, ground) > 2.5) ?? inkOn(ground);
  return repainted(page, { ground, accent }, before);
}

const isLook = (value: unknown): value is VideoLook => isRecord(value) && isColor(value.ground) && isColor(value.accent);

function sizeOf(value: unknown): DesignPageSize | undefined {
  const { w, h } = Object(value);
  return w > 0 && h > 0 ? { w, h } : undefined;
}

/** The look that the answer names, or else that of the scenes that are there. */
function lookOf(given: unknown, pages: readonly unknown[]): VideoLook {
  if (isLook(given)) return given;
  return lookOfScene(cleanPage(pages.find((each) => !isDescribed(each))));
}
