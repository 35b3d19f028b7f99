import { coversPage, type DesignRect } from '../design/boxes.ts';
import { takenIds } from '../design/copies.ts';
import { cleanPage, type DesignDocument, type DesignPage } from '../design/document.ts';
import { cleanEl, type DesignElement, type ElementOf } from '../design/elements.ts';
import { guid } from '../design/ids.ts';
import { pageRoom } from '../design/pages.ts';
import type { DesignPicture } from '../design/pictures.ts';
import { cleanVo, type Voice } from '../design/scenes.ts';
import { hasRecording } from './document.ts';
import type { Recorded } from './recordings.ts';

/** What somebody wants made for a scene: something new, or in the place of a picture, which a film may also begin with. */
export interface MediaOrder {
  readonly kind: 'image' | 'video';
  readonly mode: 'add' | 'replace' | 'animate';
  /** A new picture is a thing on the scene, or fills it. */
  readonly place: 'object' | 'scene';
}

/** The box that it gets. */
export function boxFor({ kind, mode, place }: MediaOrder, { w, h }: Pick<DesignPage, 'w' | 'h'>, picture?: DesignRect): DesignRect {
  if (picture && mode !== 'add') return { x: picture.x, y: picture.y, w: picture.w, h: picture.h };
  if (kind === 'video' || place !== 'object') return { x: 0, y: 0, w, h };
  const side = Math.round(Math.min(w, h) * 0.6);
  return { x: Math.round((w - side) / 2), y: Math.round((h - side) / 2), w: side, h: side };
}

interface Made {
  /** The scene that it was made for, and the picture that gives way to it. */
  readonly scene: string;
  readonly instead?: string | undefined;
  readonly box: DesignRect;
  readonly prompt: string;
  readonly picture?: DesignPicture;
  readonly film?: Recorded;
}

/** What comes of a model's work, for whichever scene that was asked, as long as it is there. */
export const madeChanges = {
  /**
   * What was read aloud. A line that was changed meanwhile has a voice that no longer says it, unless somebody has had that read already; one
   * that is gone needs none.
   */
  setVoice(document: DesignDocument, { id, ...read }: { id: string } & Pick<Voice, 'src' | 'dur' | 'said' | 'words'>): void {
    const scene = document.pages.find((each) => each.id === id);
    const { text, said } = scene?.vo ?? {};
    const vo = text && (read.said === text || said !== text) ? cleanVo({ ...scene?.vo, ...read }) : undefined;
    if (scene && vo) scene.vo = vo;
  },

  /** Answers the id of the picture or the film, which stands behind the others where it fills the scene. */
  placeMade(document: DesignDocument, { scene: id, instead, box, prompt, picture, film }: Made): string | undefined {
    const asked = document.pages.find((each) => each.id === id);
    const scene = asked && film && hasRecording(asked) ? sceneAfter(document, asked) : asked;
    if (!scene) return undefined;
    const at = scene.els.findIndex((element) => element.id === instead && element.type === 'image' && !element.lock);
    const before = scene.els[at] as ElementOf<'image'> | undefined;
    const made = picture ? pictureIn(before ?? box, picture, prompt) : filmIn(before ?? box, film, takenIds(document));
    if (!made) return undefined;
    const isGround = !before && coversPage(scene, made);
    if (before) scene.els[at] = made;
    else scene.els.splice(isGround ? scene.els.findLastIndex((each) => coversPage(scene, each)) + 1 : scene.els.length, 0, made);
    return made.id;
  },
};

/** A scene plays one recording. */
function sceneAfter(document: DesignDocument, { id, w, h, bg, dur }: DesignPage): DesignPage | undefined {
  if (!pageRoom(document)) return undefined;
  const added = cleanPage({ id: guid(), w, h, bg, dur });
  const at = document.pages.findIndex((scene) => scene.id === id) + 1;
  document.pages.splice(at, 0, added);
  if (document.page >= at) document.page++;
  return added;
}

/** A picture in the place of another. The whole of it shows, as far as the box lets it. */
function pictureIn(
  { zoom, ox, oy, ...box }: Partial<ElementOf<'image'>>,
  picture: DesignPicture,
  prompt: string,
): DesignElement | undefined {
  return cleanEl({ id: guid(), ...box, type: 'image', ...picture, prompt });
}

/** One that moves a picture comes and goes as that did. */
function filmIn(
  { x, y, w, h, rot, op, g, anim, shadow, link }: Partial<ElementOf<'image'>>,
  { src, poster, w: vw, h: vh, dur, title }: Partial<Recorded> = {},
  taken: Set<string>,
): DesignElement | undefined {
  const box = { x, y, w, h, rot, op, g, anim, shadow, link };
  const size = vw && vh ? { vw, vh } : {};
  return cleanEl({ ...box, type: 'clip', src, poster, name: title, vdur: dur || undefined, ...size, screen: { chrome: 'none' } }, taken);
}
