import { display_ActionIndicator } from './notices.ts';

declare global {
  interface QZ_EditorController {
    /** Whether the keyboard shortcuts of the editor work. */
    shortcutsFlag: boolean;
  }
}

/** Copies what is selected in the page and says whether that succeeded. */
export function copyToClipBoard(): boolean {
  return document.execCommand('copy');
}

/** Copies the whole text of a field and tells the user. */
export function copyToClipBoard2(field: HTMLInputElement | HTMLTextAreaElement): boolean {
  field.focus();
  field.select();
  return tell(copyToClipBoard());
}

/** Copies what an element shows, with its look, and tells the user. The editor's shortcuts rest from then on. */
export function copyToClipBoard3(id: string): boolean {
  const element = document.getElementById(id);
  const selection = getSelection();
  if (!element || !selection) return false;
  if (qz_main.editorController) qz_main.editorController.shortcutsFlag = false;
  selection.selectAllChildren(element);
  const isCopied = copyToClipBoard();
  selection.removeAllRanges();
  return tell(isCopied);
}

/** Rejects when the window may not use the clipboard, as while another has the focus. */
export function copyToClipBoard4(text: string): Promise<void> {
  return navigator.clipboard.writeText(text);
}

function tell(isCopied: boolean): boolean {
  if (isCopied) display_ActionIndicator('Copied to clipboard');
  return isCopied;
}
