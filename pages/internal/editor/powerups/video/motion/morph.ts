import type { Point } from '#common/utils/geometry.ts';
import { plainText } from '#contract/powerups/design/marks.ts';
import type { DesignElement, DesignPage } from '#contract/powerups/design.ts';
import { layoutText } from '../../design/drawing/text/layout.ts';
import type { CarriedMotion, Overlay } from './state.ts';

export type Pair = readonly [old: DesignElement, fresh: DesignElement];

/** The things that two scenes share: copies of one another, or else what looks the same. */
export function morphPairs(before: DesignPage, scene: DesignPage): Pair[] {
  const free = new Set(before.els.filter(({ hidden }) => !hidden));
  const pairs = new Map<DesignElement, DesignElement>();
  const pair = (isSame: (old: DesignElement, fresh: DesignElement) => boolean) => {
    for (const fresh of scene.els) {
      if (fresh.hidden || pairs.has(fresh)) continue;
      const old = [...free].find((each) => each.type === fresh.type && isSame(each, fresh));
      if (!old) continue;
      free.delete(old);
      pairs.set(fresh, old);
    }
  };
  pair((old, fresh) => fresh.link !== undefined && (old.link ?? old.id) === fresh.link);
  pair((old, fresh) => sameKey(fresh) !== undefined && sameKey(old) === sameKey(fresh));
  return Array.from(pairs, ([fresh, old]) => [old, fresh]);
}

/** What an element shows, for finding it in another scene. */
export function sameKey(element: DesignElement): string | undefined {
  switch (element.type) {
    case 'text': {
      const words = plainText(element.text.replace(/<[^>]*>/g, ' '))
        .replace(/\s+/g, ' ')
        .trim()
        .toLowerCase();
      return words && `t:${words}`;
    }
    case 'image':
      return element.src && `i:${element.src}`;
    case 'icon':
      return `c:${element.icon}`;
    case 'shape':
      return `s:${element.shape}:${JSON.stringify(element.fill)}`;
    case 'line':
      return `l:${JSON.stringify(element.color)}`;
    default:
      return undefined;
  }
}

/** How far a morph is at `k`, for the scene that goes and for the one that comes. What they share moves from place to place. */
export function morphOverlays(pairs: readonly Pair[], k: number): { old: Overlay; fresh: Overlay } {
  const [old, fresh]: [Map<string, CarriedMotion>, Map<string, CarriedMotion>] = [new Map(), new Map()];
  for (const [one, other] of pairs) {
    // Two looks lead into one another while one of them always covers what lies behind.
    const isAlike = looksAlike(one, other);
    old.set(one.id, { ...carried(one, other, k), op: isAlike ? 0 : Math.min(1, 2 - 2 * k) });
    fresh.set(other.id, { ...carried(other, one, 1 - k), op: isAlike ? 1 : Math.min(1, 2 * k), noIn: true });
  }
  return { old: { els: old, others: 1 - k }, fresh: { els: fresh, others: k } };
}

/** The way of an element towards the place and the size of another one. */
function carried(element: DesignElement, other: DesignElement, k: number): Omit<CarriedMotion, 'op'> {
  const [from, to] = [anchorOf(element), anchorOf(other)];
  const turn = ((((other.rot ?? 0) - (element.rot ?? 0) + 540) % 360) - 180) * k;
  const towards = (ratio: number) => 1 + (ratio - 1) * k;
  const way = { tx: (to.x - from.x) * k, ty: (to.y - from.y) * k, turn };
  if (element.type !== 'text' || other.type !== 'text')
    return { ...way, sc: 1, sx: towards(other.w / element.w), sy: element.type === 'line' ? 1 : towards(other.h / element.h) };
  const sc = towards(other.size / element.size);
  // A text is scaled about its middle, but its words begin elsewhere, so it moves by the difference.
  const [offX, offY] = [from.x - element.x - element.w / 2, from.y - element.y - element.h / 2];
  return { ...way, tx: way.tx + offX * (1 - sc), ty: way.ty + offY * (1 - sc), sc };
}

/** The point at which the words begin, as they may have other lines in the other place; or the middle of the element. */
function anchorOf(element: DesignElement): Point {
  const { x, y, w, h } = element;
  if (element.type !== 'text') return { x: x + w / 2, y: y + h / 2 };
  return { x: x + w * { left: 0, center: 0.5, right: 1 }[element.align], y };
}

/** Whether one is the other in another place and size. */
function looksAlike(one: DesignElement, other: DesignElement): boolean {
  const [look, otherLook] = [one, other].map((element) => {
    const { id, x, y, w, h, rot, anim, link, g, name, lock, ...look } = element;
    const shape = element.type === 'text' ? layoutText(element).lines.map(({ t }) => t) : element.type === 'line' ? 0 : (w / h).toFixed(1);
    return JSON.stringify([shape, look.type === 'text' ? { ...look, size: 0, align: '' } : look]);
  });
  return look === otherLook;
}
