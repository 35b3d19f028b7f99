import { afterPaint } from '#common/utils/next-frame.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('interactController', async () => (await import('./InteractController.ts')).InteractController);

/** What components, groups and the items of lists do in the prototype. It fills the link section of every panel. */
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
