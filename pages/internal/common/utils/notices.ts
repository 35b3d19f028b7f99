import { notice } from '../widgets/notice.ts';

declare global {
  interface QZ_EditorController {
    /** Symbols are being updated across pages, of which the user sees nothing. */
    UPDATESYMBOLMODE: boolean;
  }
}

/** Shows a notice of one sentence for `time` milliseconds, but nothing in a hidden window. */
export function display_ActionIndicator(message: string, time = 2500): void {
  if (qz_main.RENDER || qz_main.editorController?.UPDATESYMBOLMODE) return;
  notice(message, { time });
}
