import type { EditorController } from '../EditorController.ts';
import { fromFrame } from './touch-pinch.ts';

/** The keys that, with Ctrl, save, play and zoom in an editor, and do something else in the browser. */
const ownKeys = new Set(['s', 'p', 'o', '+', '=', '-', '0']);

/** A frame that loads again has another document. */
const guarded = new WeakSet<Document>();

/** Passes the wheel, two fingers and the keys on to the canvas when they are used over a component that shows a page in a frame. */
export function followFrames(editor: EditorController): void {
  const guard = ({ target }: Event) => target instanceof HTMLIFrameElement && guardFrame(editor, target);
  editor.canvas.holder.addEventListener('load', guard, { capture: true, signal: editor.lifetime });
  editor.listenTouchPinch(window);
}

/** A frame of another origin is out of reach. What the page in a frame takes for itself stays its own. */
function guardFrame(editor: EditorController, frame: HTMLIFrameElement): void {
  const { contentDocument: content, contentWindow: win } = frame;
  if (!content || !win || guarded.has(content)) return;
  guarded.add(content);
  editor.listenTouchPinch(win, frame);
  const isFree = (event: KeyboardEvent | WheelEvent) => (event.ctrlKey || event.metaKey) && !event.defaultPrevented;
  const turn = (event: WheelEvent) => {
    if (!isFree(event)) return;
    event.preventDefault();
    editor.wheelZoomBy(event.deltaY, fromFrame(event, frame));
  };
  const options = { passive: false, signal: editor.lifetime };
  win.addEventListener('keydown', (event) => isFree(event) && ownKeys.has(event.key.toLowerCase()) && event.preventDefault(), options);
  win.addEventListener('wheel', turn, options);
}
