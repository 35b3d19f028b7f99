import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { EditorController } from '../EditorController.ts';
import { isWritable } from '../text-editing/letters.ts';

/** In milliseconds: what comes sooner is the second half of a double click. */
const doubleClickTime = 500;
/** How far apart two clicks on the same spot may be, in pixels of the screen. */
const spot = 4;

/** A slow second click on the same spot of what is selected enters it there, as a double click does. */
export class SlowClicks {
  private last: MouseEvent | undefined;

  constructor(private readonly editor: EditorController) {}

  /** Follows a click on an item, which `wasSelected` alone before it. */
  follow(event: MouseEvent, item: Owner, wasSelected: boolean): void {
    const { last } = this;
    this.last = event;
    if (!wasSelected || !last || event.timeStamp - last.timeStamp < doubleClickTime) return;
    if (Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) <= spot && isEntered(item)) this.enterSoon(item, event);
  }

  /** A double click begins in the same way, and keys go on from what is selected: both come first. */
  private enterSoon(item: Owner, event: MouseEvent): void {
    const { editor } = this;
    const over = new AbortController();
    const enter = () => {
      over.abort();
      const [selected, other] = editor.selectedItems;
      if (editor.isHandlingPointer && !editor.inside && selected === item && !other) editor.openItem(item, event);
    };
    const timer = setTimeout(enter, doubleClickTime);
    const options = { capture: true, signal: AbortSignal.any([over.signal, editor.lifetime]) };
    for (const type of ['pointerdown', 'keydown', 'wheel', 'blur'] as const) addEventListener(type, () => over.abort(), options);
    options.signal.addEventListener('abort', () => clearTimeout(timer));
  }
}

/** Some are used by a click, and others open a dialog. */
const isEntered = (item: Owner): boolean => !isGroup(item) && !item.takeClick && (item.notePress !== undefined || isWritable(item));
