import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import '#editor/window/editor.css';
import { storedPage } from './stored-page.ts';

/** An editor without its bars, which shows any saved form as a page. */
export async function openEditor() {
  const { editor, pages } = await openTestEditor({});
  return Object.assign(editor, {
    async show(text: string): Promise<void> {
      const eid = crypto.randomUUID();
      pages[eid] = text;
      await editor.viewPage(Object.assign(new QZ_Page(), { eid }));
      if (!editor.pageloaded) throw new Error('The page did not open');
      // Of many large things those in the middle come first.
      while (editor.page?.isBehind) await painted();
    },
    /** A page with so many rectangles as the editor itself saves it, with all their properties: that is eight times as long as `storedPage`. */
    async savedPage(count: number): Promise<string> {
      await this.show(storedPage(count));
      return editor.page?.formXML() ?? '';
    },
    clear: () => editor.canvas.pages.replaceChildren(),
  });
}

/** Resolves when the browser has painted all that was changed. */
export const painted = (): Promise<void> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(null);
    });
  });

/** Fails with these words after a minute. */
export async function until(isSo: () => boolean, failure: string): Promise<void> {
  const start = performance.now();
  while (!isSo()) {
    if (performance.now() - start > 60_000) throw new Error(failure);
    await painted();
  }
}

/** The milliseconds from a change in a frame until that is painted, without the wait for the frame. */
export const untilPainted = (change: () => void): Promise<number> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => {
      const start = performance.now();
      change();
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - start);
      port2.postMessage(null);
    });
  });
