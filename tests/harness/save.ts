import type { Page } from 'playwright';

/** Saves by the key, and waits until that is done: a visitor sees only what is saved. */
export async function save(editor: Page): Promise<void> {
  await editor.keyboard.press('Control+s');
  await editor.waitForFunction(() => {
    const { isUnsaved, losses, changedPages } = qz_main.editorController ?? {};
    return !isUnsaved && losses?.length === 0 && changedPages?.length === 0;
  });
}
