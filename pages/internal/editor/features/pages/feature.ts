/*
 * Registers the pages feature with the editor: its panel, its menu entry, and what happens when
 * the editor starts or joins a session. The controller is imported dynamically, and the panel, the
 * menu and the start go through the lazy wrapper to reach it. New page pictures arrive by window
 * message or from a co-editor, and both ways end in `renewPictures`.
 */
import { onMessage } from '#common/shell.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';
import { opensOn } from '../opens-on.ts';

const controller = new Lazy('pageController', async () => (await import('./PageController.ts')).PageController);

/** The pages and folders of the project. */
export const pages: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  panel: {
    id: 'qzNavPagesBtn',
    title: 'Pages',
    icon: 'files',
    key: '3',
    tools: controller.draw((pages) => pages.panelTools()),
    content: controller.draw((pages) => pages.panelContent()),
  },
  menus: {
    project: () => [
      !qz_main.FILEMODE && { label: 'All pages', icon: 'layout-grid', run: controller.run((pages) => pages.openPageGrid('grid')) },
    ],
  },
  joined(editor) {
    const { AIMODESHOT: start } = qz_main;
    if (!start?.words || !opensOn(editor, 'sitemap')) return;
    // Cleared before the run, so that another call of `joined` finds no words and writes no second
    // sitemap.
    qz_main.AIMODESHOT = undefined;
    controller.run((pages) => pages.generateSitemap(start.words))();
  },
  receivers: { pagePictures: ({ pages }: { pages: string[] }) => renewPictures(pages) },
  start(editor) {
    const { projectObj, EDITOR, lifetime } = editor;
    if (opensOn(editor, 'sitemap')) controller.run((pages) => pages.openPageGrid('sitemap', { isForced: true }))();
    const follow = ({ project, pages }: { project: string; pages: string[] }) => {
      if (project !== projectObj?.id) return;
      renewPictures(pages);
      // Only an editor passes the news on. The receiver above renews pictures without announcing
      // them, so the message does not circle.
      if (EDITOR) qz_main.rtc?.announce('pagePictures', { pages });
    };
    onMessage('pictures-taken', follow, lifetime);
  },
};

/** A picture is taken a while after its page was saved. */
function renewPictures(eids: readonly string[]): void {
  for (const page of QZ_PagePool.getPages()) if (eids.includes(page.eid)) page.pictureTime = Date.now();
  // Without a controller nothing is redrawn, but the pages already carry the new time.
  qz_main.pageController?.showPictures();
}
