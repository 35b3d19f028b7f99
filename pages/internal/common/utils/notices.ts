import { openMenu } from '../widgets/menu.ts';
import { notice } from '../widgets/notice.ts';
import { closePopovers } from '../widgets/popover.ts';

declare global {
  interface QZ_EditorController {
    /** Symbols are being updated across pages, of which the user sees nothing. */
    UPDATESYMBOLMODE: boolean;
  }
}

/** Says one sentence for `time` milliseconds, but nothing in a window that works unseen. */
export function display_ActionIndicator(message: string, time = 2500): void {
  if (qz_main.RENDER || qz_main.editorController?.UPDATESYMBOLMODE) return;
  notice(message, { time });
}

export const display_menu = openMenu;
export const hide_menu = (): void => closePopovers();

/** The text that shows while the pointer or the keyboard is on the element. */
export function setTooltipText(element: HTMLElement | null | undefined, text: string): void {
  element?.setAttribute('data-tooltip', text);
}
