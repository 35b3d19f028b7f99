import { followers } from '../../model/render-queue.ts';
import type { EditorController } from '../EditorController.ts';

/** A layer over the page for what keeps its size at every zoom. It scrolls with the page; `pageTranslation` places something in it. */
export function addPageLayer(editor: EditorController, className: string): HTMLElement {
  const layer = Object.assign(document.createElement('div'), { className: `editor-page-layer ${className}` });
  let scale = 0;
  const follower = {
    followed: [],
    renderNow(): void {
      if (scale === editor.SCALE) return;
      scale = editor.SCALE;
      layer.style.setProperty('--scale', String(scale));
    },
  };
  follower.renderNow();
  followers.add(follower);
  editor.lifetime.addEventListener('abort', () => followers.delete(follower));
  editor.canvas.area.append(layer);
  return layer;
}

/** The CSS `translate` of a place in page units. */
export const pageTranslation = (x: number, y: number): string => `calc(${x}px * var(--scale)) calc(${y}px * var(--scale))`;

/** Brings a place of the page to the middle of the canvas. */
export function centerOnPlace(editor: EditorController, x: number, y: number, behavior: ScrollBehavior = 'instant'): void {
  editor.resizePageIfWaiting();
  const seen = editor.areaAround(0);
  const [left, top] = [x - seen.x - seen.width / 2, y - seen.y - seen.height / 2];
  editor.canvas.holder.scrollBy({ left: left * editor.SCALE, top: top * editor.SCALE, behavior });
}
