import { clamp } from '#contract/clamp.ts';
import type { DesignElement, DesignPage } from '#contract/powerups/design.ts';
import { render } from '../design/drawing/page.ts';
import { textWidth } from '../design/drawing/text/layout.ts';
import type { LibraryPiece } from '../design/library/builders.ts';
import { pieceElements } from '../design/library/placing.ts';
import { canDraw } from '../design/Needs.ts';
import { animatedSvg } from './motion/animated.ts';

/** In pixels. */
const [width, height] = [120, 90];
const scene: DesignPage = { id: 'm', w: 1920, h: 1080, bg: 'none', els: [] };

const middle = { x: scene.w / 2, y: scene.h / 2 };

type Draw = (piece: LibraryPiece, els: DesignElement[]) => string;

/** Each piece is drawn once, as soon as there are icons and maps. */
function tiles(draw: Draw): (piece: LibraryPiece) => string {
  const drawn = new Map<string, string>();
  return (piece) => {
    const known = drawn.get(piece.key);
    if (known !== undefined) return known;
    const els = pieceElements(piece, scene, middle);
    const svg = draw(piece, els);
    if (canDraw(els)) drawn.set(piece.key, svg);
    return svg;
  };
}

/** A piece as it is when all of it has come in. */
export const stillTile = tiles((piece, els) =>
  framed(String(render({ ...scene, els }, { prefix: `vt${idOf(piece)}`, fontLinks: false })), els),
);

/** A piece of the library that comes in as it will in a video, as an SVG that plays once; empty for one that does not move. */
export const movingTile = tiles((piece, els) => (els.some(isMoving) ? played(piece, els) : ''));

/** All things fade in, which says nothing of them. */
const isMoving = ({ anim }: DesignElement) => anim?.emph !== undefined || (anim?.in !== undefined && anim.in.fx !== 'fade');

function played(piece: LibraryPiece, els: readonly DesignElement[]): string {
  const end = Math.max(0, ...els.map(({ anim }) => (anim?.in ? anim.in.at + anim.in.dur : 0)));
  const staying = els.map((element) => {
    const { out: _, ...anim } = element.anim ?? {};
    return { ...element, anim };
  });
  const page = { ...scene, dur: clamp(end + 0.8, 1.5, 4), els: staying };
  return framed(animatedSvg({ pages: [page] }, { loop: false, prefix: `vm${idOf(piece)}` }), els);
}

const idOf = ({ key }: LibraryPiece) => key.replaceAll(/[^a-z\d]/gi, '');

const framed = (svg: string, els: readonly DesignElement[]): string =>
  svg.replace(/ width="\d+" height="\d+" viewBox="[^"]*"/, ` width="${width}" height="${height}" viewBox="${tileFrame(els).join(' ')}"`);

/** The frame of a tile around all that shows, with some air, in the proportions of a tile. */
export function tileFrame(els: readonly DesignElement[]): [left: number, top: number, w: number, h: number] {
  const boxes = els.map((element) => {
    const { x, y, w, h } = element;
    if (element.type !== 'text') return { x, y, w, h };
    const words = Math.min(w, textWidth(element));
    return { x: x + (w - words) * { left: 0, center: 0.5, right: 1 }[element.align], y, w: words, h };
  });
  // What lies beyond the scene does not show.
  const [left, top] = [Math.max(0, Math.min(...boxes.map(({ x }) => x))), Math.max(0, Math.min(...boxes.map(({ y }) => y)))];
  const right = Math.min(scene.w, Math.max(...boxes.map(({ x, w }) => x + w)));
  const bottom = Math.min(scene.h, Math.max(...boxes.map(({ y, h }) => y + h)));
  const widest = Math.max(0, ...els.map((element) => ('sw' in element ? (element.sw ?? 0) : 0)));
  const pad = Math.max(right - left, bottom - top) * 0.14 + 20 + widest;
  const k = Math.max((right - left + 2 * pad) / 4, (bottom - top + 2 * pad) / 3);
  return [(left + right) / 2 - 2 * k, (top + bottom) / 2 - 1.5 * k, 4 * k, 3 * k];
}
