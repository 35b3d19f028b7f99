import { designChanges } from '../design/changes.ts';
import { takenIds } from '../design/copies.ts';
import { cleanPage, type DesignDocument, type DesignPage, pageOf } from '../design/document.ts';
import { guid } from '../design/ids.ts';
import { chosenElements } from '../design/layers.ts';
import { copyPage, fromTemplate, pageRoom } from '../design/pages.ts';
import { presetOfSize } from '../design/presets.ts';
import { resizePage } from '../design/resizing.ts';
import { cleanVideo, type VideoSettings } from '../design/scenes.ts';
import { hasRecording, readVideo, sceneDur } from './document.ts';
import { entrancesFor } from './entrances.ts';
import { madeChanges } from './made.ts';
import { addScenesFor, clipOf, clipsApart, keepZooms, lengthOfScene, placeWebClip, type Recorded } from './recordings.ts';

/** What a scene has besides its drawing. */
const timing = ['dur', 'trans', 'cam', 'vo'] as const;
type Timing = Pick<DesignPage, (typeof timing)[number]>;

/** The longer side of a scene that begins with a recording. */
const longest = 1920;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** How a scene arrives that goes on with the one before it. */
const glide = { fx: 'morph', dur: 0.8 } as const;

/** What can be done to a video: all that a design can have done to it, and what scenes need. Without an id it is the scene that shows. */
export const videoChanges = {
  ...designChanges,
  ...madeChanges,

  /** All scenes have one size. */
  resizePage(document: DesignDocument, size: Parameters<typeof designChanges.resizePage>[1]): void {
    designChanges.resizePage(document, size);
    const shown = pageOf(document);
    for (const scene of document.pages) if (shown && scene !== shown) resizePage(scene, shown.w, shown.h);
  },

  /**
   * Adds a scene after the one that shows: an empty one on its ground, or its copy, whose things glide there from where they were. Answers
   * its id.
   */
  addPage(document: DesignDocument, { duplicate = false }: { duplicate?: boolean } = {}): string | undefined {
    const scene = pageOf(document);
    if (!scene || !pageRoom(document)) return undefined;
    const added = duplicate ? copyScene(document, scene) : newScene(scene);
    document.pages.splice(++document.page, 0, added);
    return added.id;
  },

  /** Moves a scene so many places later, or earlier for a negative number, as far as there are any. */
  moveScene(document: DesignDocument, { id = pageOf(document)?.id, by }: { id?: string | undefined; by: number }): void {
    const shown = pageOf(document);
    const at = document.pages.findIndex((scene) => scene.id === id);
    const to = at + by;
    if (!shown || at < 0 || to < 0 || to >= document.pages.length) return;
    document.pages.splice(to, 0, ...document.pages.splice(at, 1));
    document.page = document.pages.indexOf(shown);
  },

  /** How long it plays, how it arrives, how its camera moves and what is said over it; nothing takes one of them away. */
  setScene(
    document: DesignDocument,
    { id = pageOf(document)?.id, ...fields }: { id?: string | undefined } & Partial<Record<keyof Timing, unknown>>,
  ): void {
    const scene = document.pages.find((each) => each.id === id);
    if (!scene) return;
    const cleaned = cleanPage({ ...timingOf(scene), ...fields });
    if (cleaned.trans?.fx === 'none') delete cleaned.trans;
    for (const name of timing) delete scene[name];
    Object.assign(scene, timingOf(cleaned));
  },

  /** Sound and captions of the whole video; nothing takes one of them away. */
  setVideo(document: DesignDocument, settings: Partial<Record<keyof VideoSettings, unknown>>): void {
    document.video = cleanVideo({ ...document.video, ...settings }) ?? { fps: 30 };
  },

  /** Chooses how these things of the scene come in, or all of them. */
  autoAnimate(document: DesignDocument, { ids }: { ids?: readonly string[] } = {}): void {
    const scene = pageOf(document);
    if (!scene) return;
    const chosen = (ids ? chosenElements(scene.els, ids) : scene.els).filter(({ lock, hidden }) => !lock && !hidden);
    const entrances = entrancesFor(scene, chosen, sceneDur(scene));
    for (const element of chosen) element.anim = { ...element.anim, in: entrances.get(element.id) };
  },

  /**
   * Puts a recording onto the scene that shows, about a place. A scene plays one, so a second one gets a scene of its own after this one, as
   * long as it is itself. A video without scenes begins with it, in the shape that comes nearest. Answers its id; nothing where there is no
   * room.
   */
  addClip(document: DesignDocument, { at, ...recorded }: Recorded & { at?: Point | undefined }): string | undefined {
    const { w = 0, h = 0, dur: vdur = 0 } = recorded;
    const shown = pageOf(document);
    if (!shown) designChanges.resizePage(document, shapeOf(w, h));
    const scene = pageOf(document) as DesignPage;
    // An empty scene would stand still after its recording, or cut it off.
    if (scene.els.length === 0 && (!shown || vdur > 0)) scene.dur = lengthOfScene({ vdur }, sceneDur(scene));
    const isApart = hasRecording(scene);
    if (isApart || scene.els.length === 0) {
      const clip = clipOf(recorded, { x: 0, y: 0, w: scene.w, h: scene.h });
      if (isApart) return addScenesFor(document, [clip])[0];
      if (clip) scene.els.push(clip);
      return clip?.id;
    }
    // Among other things it leaves them some room.
    const scale = Math.min((scene.w * 0.6) / (w || 16), (scene.h * 0.6) / (h || 9));
    const [width, height] = [Math.round((w || 16) * scale), Math.round((h || 9) * scale)];
    const { x, y } = at ?? { x: scene.w / 2, y: scene.h / 2 };
    const box = { x: Math.round(x - width / 2), y: Math.round(y - height / 2), w: width, h: height };
    const [id] = designChanges.addEls(document, { els: [clipOf(recorded, box)] });
    return id;
  },

  /** Puts what was fetched from the web into the place that was kept for it. */
  placeWebClip(document: DesignDocument, { id, ...recorded }: Recorded & { id: string }): boolean {
    return placeWebClip(document, id, recorded);
  },

  /** A place for a recording that does not come. */
  dropWebClip(document: DesignDocument, { id }: { id: string }): void {
    for (const scene of document.pages)
      scene.els = scene.els.filter((element) => element.id !== id || element.type !== 'clip' || element.src);
  },

  /** Zooms follow the trim of their recording, and its depth. */
  applyProps(document: DesignDocument, fields: Parameters<typeof designChanges.applyProps>[1]): void {
    const before = new Map(pageOf(document)?.els.map((element) => [element.id, element]));
    designChanges.applyProps(document, fields);
    const given = new Set(fields.els.flatMap((each) => ('zooms' in each ? each.id : [])));
    for (const element of pageOf(document)?.els ?? []) if (!given.has(element.id)) keepZooms(before.get(element.id), element);
  },

  applyProp(document: DesignDocument, { ids, key, value }: Parameters<typeof designChanges.applyProp>[1]): void {
    const { els = [] } = pageOf(document) ?? {};
    videoChanges.applyProps(document, { els: chosenElements(els, ids).map(({ id }) => ({ id, [key]: value })) });
  },

  /** Recordings for which there is no room are left out. */
  addEls(document: DesignDocument, { els, ...place }: Parameters<typeof designChanges.addEls>[1]): readonly string[] {
    const apart = clipsApart(document, els);
    const ids = designChanges.addEls(document, { els: els.filter((element) => !apart.includes(element)), ...place });
    const own = addScenesFor(document, apart);
    return own.length > 0 ? own : ids;
  },

  /** A copy beside its original is another thing, which continues nothing. */
  paste(document: DesignDocument, fields: Parameters<typeof designChanges.paste>[1]): readonly string[] {
    const { copies } = fields;
    const apart = clipsApart(document, Object(copies).els);
    const others = apart.length > 0 ? { els: Object(copies).els.filter((element: unknown) => !apart.includes(element)) } : copies;
    const ids = designChanges.paste(document, { ...fields, copies: others });
    const { els = [] } = pageOf(document) ?? {};
    const present = new Set(els.filter(({ id }) => !ids.includes(id)).map(({ id, link }) => link ?? id));
    for (const element of els) if (ids.includes(element.id) && element.link && present.has(element.link)) delete element.link;
    const own = addScenesFor(document, apart);
    return own.length > 0 ? own : ids;
  },

  /** A template of one page goes into the scene that shows, which keeps its size and all that is not drawn. */
  useTemplate(document: DesignDocument, { page }: { page: unknown }): void {
    const scene = pageOf(document);
    const made = scene && fromTemplate(page, scene, takenIds(document));
    designChanges.useTemplate(document, { page: made ? { ...made, ...timingOf(scene) } : page });
  },

  /** Puts a whole video in the place of this one. One without a scene does nothing. With `isChange` the scene that shows goes on showing. */
  useVideoTemplate(document: DesignDocument, { doc, isChange = false }: { doc: unknown; isChange?: boolean }): void {
    const made = readVideo(doc);
    const [first] = made.pages;
    if (!first) return;
    const preset = presetOfSize(first.w, first.h, true);
    const shown = isChange ? made.pages.findIndex(({ id }) => id === pageOf(document)?.id) : 0;
    for (const name of Object.keys(document)) Reflect.deleteProperty(document, name);
    Object.assign(document, made, { page: Math.max(0, shown) });
    if (preset) document.preset = preset.key;
    else delete document.preset;
  },
};

/** The size of a video that a recording fills, as large as other videos are; a wide one for a recording that does not tell its size. */
function shapeOf(w: number, h: number): { w: number; h: number } {
  if (!(w > 0 && h > 0)) return { w: longest, h: (longest / 16) * 9 };
  // A video file has even sides.
  const side = (length: number) => 2 * Math.round((length * longest) / Math.max(w, h) / 2);
  return { w: side(w), h: side(h) };
}

const timingOf = (scene: DesignPage): Timing =>
  Object.fromEntries(timing.flatMap((name) => (scene[name] === undefined ? [] : [[name, scene[name]]])));

/** An empty scene like the one before. After a recording, it shares only the size. */
function newScene(before: DesignPage): DesignPage {
  const { w, h, bg, cam } = before;
  if (hasRecording(before)) return cleanPage({ id: guid(), w, h });
  return cleanPage({ id: guid(), w, h, bg, trans: glide, cam: { fx: cam?.fx === 'push-in' ? 'push-out' : 'push-in', amt: 0.6 } });
}

function copyScene(document: DesignDocument, scene: DesignPage): DesignPage {
  for (const element of scene.els) element.link ??= element.id;
  const copy = copyPage(scene, takenIds(document));
  if (!hasRecording(copy)) copy.trans = { ...glide };
  return copy;
}
