import { isRecord } from '../../plain-data.ts';
import { rounded } from '../design/fields.ts';
import type { CameraMove } from '../design/scenes.ts';
import type { DesignPage, ElementOf } from '../design.ts';
import { hasRecording, sceneDur } from './document.ts';

/** What an element does again and again while it shows; a drift is as slow as a camera. */
export const LOOPS: ReadonlySet<string> = new Set(['float', 'pulse', 'spin', 'wiggle', 'bounce']);

const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/**
 * A video document of the scenes that an agent sends, each with what the narrator says as `say`. All that is no such list comes back as it
 * is. The music that is wanted stands in `musicAsk`.
 */
export function fromScenes(given: unknown): unknown {
  if (!isRecord(given) || Array.isArray(given.pages) || !Array.isArray(given.scenes)) return given;
  const sideOf = (value: unknown, initial: number) => (typeof value === 'number' ? value : initial);
  const [width, height] = [sideOf(given.w, 1920), sideOf(given.h, 1080)];
  const scenes = given.scenes.filter((scene) => isRecord(scene) && Array.isArray(scene.els)) as Readonly<Record<string, unknown>>[];
  const pages = scenes.map((scene, index) => {
    const { w, h, bg, els, dur, id, bgImg, cam, trans } = scene;
    const look = scene.look || given.look;
    const vo = isRecord(scene.vo) ? scene.vo : undefined;
    const text = textOf(scene.say) ?? textOf(vo?.text) ?? '';
    return {
      w: sideOf(w, width),
      h: sideOf(h, height),
      bg,
      els,
      dur,
      ...(id !== undefined && { id }),
      ...(bgImg !== undefined && { bgImg }),
      ...(cam !== undefined && { cam }),
      ...(look ? { look } : {}),
      // Nothing leads into the first scene.
      ...(trans !== undefined && index > 0 && { trans }),
      ...(text.trim() && { vo: { text, at: vo?.at } }),
    };
  });
  const musicAsk = textOf(given.music)?.trim().slice(0, 300);
  return { title: given.title, pages, video: { fps: 30 }, ...(musicAsk && { musicAsk }) };
}

/**
 * Makes generated scenes play well: one thing at most goes on moving, a scene that would stand still has a slow camera, and what comes in
 * does so in time, as soon as the transition lets it be seen. Changes the pages that it is given, and answers them.
 */
export function tidyGen<Page extends DesignPage>(
  pages: readonly Page[],
  makeCamera?: (value: unknown) => CameraMove | undefined,
): readonly Page[] {
  for (const [index, page] of pages.entries()) {
    const isMoving = settle(page);
    const camera = isMoving || hasRecording(page) ? undefined : makeCamera?.({ fx: index % 2 === 0 ? 'push-in' : 'push-out', amt: 0.6 });
    if (camera) page.cam = camera;
    timeEntrances(page);
  }
  return pages;
}

/** Answers whether the scene moves by itself. */
function settle(page: DesignPage): boolean {
  let [hasLoop, isMoving] = [false, page.cam !== undefined];
  for (const element of page.els) {
    const { emph, ...others } = element.anim ?? {};
    if (!emph) continue;
    if (!LOOPS.has(emph.fx)) isMoving = true;
    else if (!hasLoop) hasLoop = true;
    else if (others.in || others.out) element.anim = others;
    else delete element.anim;
  }
  return isMoving;
}

function timeEntrances(page: DesignPage): void {
  const length = sceneDur(page);
  const entrances = page.els.flatMap(({ anim }) => anim?.in ?? []);
  for (const entrance of entrances) {
    const dur = Math.min(entrance.dur || 0.6, 0.6 * length);
    entrance.at = rounded(Math.max(0, Math.min(entrance.at || 0, 0.75 * length - dur)));
    entrance.dur = rounded(dur);
  }
  if (!page.trans || page.trans.fx === 'none' || entrances.length === 0) return;
  const lead = Math.min(...entrances.map(({ at }) => at)) - 0.4 * (page.trans.dur || 0);
  if (lead > 0) for (const entrance of entrances) entrance.at = rounded(Math.max(0, entrance.at - lead));
}

/** Moves texts down that lie on the one above them. One that would have to go far lies there on purpose. */
export function unstack({ els, h }: Pick<DesignPage, 'els' | 'h'>): void {
  const isUpright = (element: DesignPage['els'][number]): element is ElementOf<'text'> =>
    element.type === 'text' && !element.hidden && !element.rot;
  const texts = els.filter(isUpright).sort((one, other) => one.y - other.y);
  for (const [index, above] of texts.entries()) {
    for (const below of texts.slice(index + 1)) {
      const shared = Math.min(above.x + above.w, below.x + below.w) - Math.max(above.x, below.x);
      if (below.y <= above.y || shared < 0.3 * Math.min(above.w, below.w)) continue;
      const gap = Math.max(6, 0.3 * Math.min(above.size || 20, below.size || 20));
      const push = above.y + above.h + gap - below.y;
      if (push > 0 && push < h / 4) below.y = Math.round(below.y + push);
    }
  }
}
