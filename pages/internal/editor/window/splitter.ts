import { html, type TemplateResult } from 'lit';
import { windowWidth } from '#common/utils/window-width.ts';
import { clamp } from '#contract/clamp.ts';
import { runGesture } from '#stage/run-gesture.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The width of a panel, in pixels, and how it changes. */
export interface Split {
  readonly width: number;
  /** 1 when dragging to the right widens the panel, -1 when dragging to the left does. */
  readonly dir: 1 | -1;
  /** The panel goes a little below it. */
  readonly minWidth: number;
  store(width: number): void;
}

const leeway = 50;
const narrowestCanvas = 300;
const keySteps: Readonly<Record<string, number>> = { ArrowLeft: -16, ArrowRight: 16 };

/** The handle at the inner edge of a panel, for the pointer and the arrow keys. */
export function splitter(editor: EditorController, { width, dir, minWidth, store }: Split): TemplateResult {
  const widest = () => Math.max(width, width + editor.canvas.holder.offsetWidth - narrowestCanvas);
  // Several keys may come before the panel is drawn anew.
  let current = width;
  const apply = (from: number, moved: number, most: number) => {
    current = clamp(Math.round(from + dir * moved), minWidth - leeway, most);
    store(current);
    editor.redraw();
  };
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return;
    event.preventDefault();
    const from = current;
    const most = widest();
    runGesture(event, editor.lifetime, () => ({
      cursor: 'col-resize',
      move: ({ clientX }) => apply(from, clientX - event.clientX, most),
      end: () => {},
      cancel: () => apply(from, 0, most),
    }));
  };
  const useKey = (event: KeyboardEvent) => {
    const step = keySteps[event.key];
    if (!step) return;
    event.preventDefault();
    apply(current, step, widest());
  };
  return html`<div
    class="editor-splitter ${dir > 0 ? 'is-right' : ''}"
    role="separator"
    tabindex="0"
    aria-label="Width of the panel"
    aria-orientation="vertical"
    aria-valuemin=${minWidth - leeway}
    aria-valuemax=${Math.max(width, windowWidth())}
    aria-valuenow=${width}
    @pointerdown=${press}
    @keydown=${useKey}
  ></div>`;
}
