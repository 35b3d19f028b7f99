import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { openTestEditor } from '#editor/testing/openTestEditor.ts';
import '#editor/window/editor.css';

/** An editor without its bars, which shows any saved form as a page. */
export async function openEditor() {
  const { editor, pages } = await openTestEditor({});
  return Object.assign(editor, {
    async show(text: string): Promise<void> {
      const eid = crypto.randomUUID();
      pages[eid] = text;
      await editor.viewPage(Object.assign(new QZ_Page(), { eid }));
      if (!editor.pageloaded) throw new Error('The page did not open');
    },
    clear: () => editor.canvas.pages.replaceChildren(),
  });
}

/** The saved form of a page with so many rectangles. */
export function storedPage(count: number): string {
  const components = Array.from({ length: count }, (_, index) => {
    const place = `x="${(index % 50) * 30}" y="${Math.floor(index / 50) * 30}"`;
    const property = (name: string, value: unknown, type = 'String') => `<property name="${name}" type="${type}">${value}</property>`;
    const settings = property('text', `No. ${index}`) + property('fontSize', 10 + (index % 8), 'Number');
    return `<component type="QZ_Rectangle2" eid="r${index}" cid="r${index}" ${place} w="24" h="20"><settings>${settings}</settings></component>`;
  });
  return `<component type="Page" w="0" h="0"><settings></settings><children>${components.join('')}</children></component>`;
}

/** After the browser has painted all that was changed. */
export const painted = (): Promise<void> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(null);
    });
  });
