import { html, nothing } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';

let count = 0;

/** Plays the moving picture of a tile, if it has one, while the pointer rests on it. It begins anew each time. */
export function followMotion(grid: HTMLElement): void {
  let shown: { readonly tile: Element; readonly rest: () => void } | undefined;
  const rest = () => {
    shown?.rest();
    shown = undefined;
  };
  grid.addEventListener('pointerover', ({ target }) => {
    const tile = (target as Element).closest('.qz-tile');
    if (tile === shown?.tile) return;
    rest();
    if (!tile || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    const end = playImage(tile) ?? playDrawing(tile);
    if (end) shown = { tile, rest: end };
  });
  grid.addEventListener('pointerleave', rest);
}

function playImage(tile: Element): (() => void) | undefined {
  const image = tile.querySelector<HTMLImageElement>('img[data-motion]');
  const { src = '', dataset: { motion = '' } = {} } = image ?? {};
  if (!image || !motion) return undefined;
  // A comment behind the root of the picture draws nothing, and makes another address of it.
  image.src = motion.startsWith('data:') ? motion + encodeURIComponent(`<!--${++count}-->`) : motion;
  return () => {
    image.src = src;
  };
}

/** Says how to draw a moving picture for the one before it. */
type Mover = HTMLElement & { draw(): string };

/** A picture in the letters of the window, and perhaps one that moves. */
export const drawnPicture = (svg: string, draw?: () => string): unknown =>
  html`${unsafeHTML(svg)}${draw ? html`<i class="tile-motion" hidden .draw=${draw}></i>` : nothing}`;

function playDrawing(tile: Element): (() => void) | undefined {
  const mover = tile.querySelector<Mover>('.tile-motion');
  const still = tile.querySelector<SVGElement>('svg');
  const markup = mover?.draw();
  if (!markup || !still) return undefined;
  still.insertAdjacentHTML('beforebegin', markup);
  const moving = still.previousElementSibling;
  still.style.display = 'none';
  return () => {
    moving?.remove();
    still.style.display = '';
  };
}
