interface Shortcuts {
  disableShortcuts(): void;
  enableShortcuts(): void;
}

/** The editor, on a page that has one. */
const editor = () => (globalThis.qz_main as { editorController?: Partial<Shortcuts> } | undefined)?.editorController;

/** The editor's keyboard shortcuts rest until the signal aborts. */
export function restShortcuts(until: AbortSignal): void {
  editor()?.disableShortcuts?.();
  until.addEventListener('abort', () => editor()?.enableShortcuts?.(), { once: true });
}

/** The canvas takes keys and the clipboard through this hidden element; other pages have none, and the focus stays. */
export const focusCanvas = (): void => document.getElementById('qzclipboard')?.focus({ preventScroll: true });

/** After a choice by pointer the keys belong to the canvas again; who came by keyboard stays in the panel. */
export function leaveControl(control: EventTarget | null): void {
  if (!(control as Element).matches(':focus-visible')) focusCanvas();
}
