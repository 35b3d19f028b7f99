import { afterPaint } from '#common/utils/next-frame.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('interactController', async () => (await import('./InteractController.ts')).InteractController);

/** The interactions of components, groups and list items in the prototype. They fill the link section of every panel. */
export const interactions: Feature = {
  controller,
  async start(editor) {
    if (!editor.EDITOR) return;
    await afterPaint();
    const { LinkMarks } = await import('./LinkMarks.ts');
    if (!editor.lifetime.aborted) qz_main.linkMarks = new LinkMarks(editor);
  },
  selectionChanged: () => qz_main.linkMarks?.renderNow(),
};
