import type { DesignDocument, DesignPage, ElementOf } from '../design.ts';

// What a video keeps when somebody writes it anew who has only been told about its sounds and pictures, or has seen their addresses cut short.

/** Lines that have stayed keep their voices, and the video its music and captions. */
export function keepSound(document: DesignDocument, old: DesignDocument): void {
  for (const { scene, before } of sameScenes(document, old)) {
    const read = before.vo?.src && before.vo.said;
    if (scene.vo && !scene.vo.src && read === scene.vo.text) scene.vo = structuredClone(before.vo);
  }
  document.video ??= { fps: 30 };
  fill(document.video, old.video ?? {}, ['music', 'voice', 'captions', 'capStyle']);
}

/** Pictures and recordings whose addresses were lost get them back, except those with an id in `skip`. */
export function keepMedia(document: DesignDocument, old: DesignDocument, skip: ReadonlySet<string> = new Set()): void {
  for (const { scene, before } of sameScenes(document, old)) {
    if (scene.bgImg && before.bgImg && isLost(scene.bgImg.src, before.bgImg.src)) scene.bgImg.src = before.bgImg.src;
  }
  const known = new Map(old.pages.flatMap(({ els }) => els.map((element) => [element.id, element])));
  for (const element of document.pages.flatMap(({ els }) => els)) {
    const before = known.get(element.id);
    if (!before || skip.has(element.id)) continue;
    if (element.type === 'image' && before.type === 'image') keepPicture(element, before);
    if (element.type === 'clip' && before.type === 'clip') keepClip(element, before);
  }
}

function keepPicture(picture: ElementOf<'image'>, before: ElementOf<'image'>): void {
  // Another prompt wants another picture.
  if (!isLost(picture.src, before.src) || (picture.prompt && picture.prompt !== before.prompt)) return;
  Object.assign(picture, { src: before.src });
  fill(picture, before, ['nw', 'nh', 'ox', 'oy', 'zoom', 'prompt']);
}

function keepClip(clip: ElementOf<'clip'>, before: ElementOf<'clip'>): void {
  if (!isLost(clip.src, before.src)) return;
  for (const name of ['src', 'poster', 'events', 'vw', 'vh', 'vdur'] as const)
    if (before[name]) Object.assign(clip, { [name]: before[name] });
  fill(clip, before, ['zooms', 'trim', 'vol', 'name']);
}

/** Gone, or only its beginning is left. */
const isLost = (now = '', before = ''): boolean => before !== '' && now !== before && before.startsWith(now);

/** Takes over what is missing. A list without items is never stored. */
function fill<Thing extends object>(thing: Thing, from: Partial<Thing>, names: readonly (keyof Thing)[]): void {
  for (const name of names)
    if (from[name] !== undefined && thing[name] === undefined) thing[name] = structuredClone(from[name]) as Thing[keyof Thing];
}

function* sameScenes(document: DesignDocument, old: DesignDocument): Generator<{ scene: DesignPage; before: DesignPage }> {
  for (const scene of document.pages) {
    const before = old.pages.find(({ id }) => id === scene.id);
    if (before) yield { scene, before };
  }
}
