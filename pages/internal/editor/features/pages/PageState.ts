import type { Dialog } from '#common/widgets/dialog.ts';
import type { Tree } from '#common/widgets/lists/tree.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { PageItem } from '../../model/QZ_PagePool.ts';
import type { DeletedPage } from '../../store/ProjectStore.ts';
import { createTree } from './create-tree.ts';
import type { OverviewType } from './overview.ts';
import type { PageController } from './PageController.ts';
import type { SitemapController } from './sitemap/SitemapController.ts';

/** The state that the topics of the page controller share. */
export class PageState {
  /** The page that was chosen last. */
  selectedPage: QZ_Page | null = null;
  displayPageThumbnail = false;
  /** What the search field holds. */
  search = '';
  /** What the tree was last made of. */
  listed = '';
  /** The overview of all pages, while it is open. */
  overview: Dialog<void> | undefined;
  lastViewOpened: OverviewType | null = null;
  /** What the search field of the overview holds. */
  gridSearch = '';
  /** The sitemap, which is there once it was shown. */
  sitemapController: SitemapController | undefined;
  /** The AI is writing the pages of a new project. */
  isGenerating = false;
  /** What the trash held when it was last listed; null while it loads. */
  trashCollection: DeletedPage[] | null = null;
  selectedTrashPage: DeletedPage | null = null;
  /** Resolves when the page that went to the trash last is there; the trash is listed after that. */
  deletion: Promise<void> | undefined;
  private tree: Tree<PageItem> | undefined;

  constructor(readonly editor: EditorController) {}

  /** Made when it is first shown. */
  get treeview(): Tree<PageItem> {
    this.tree ??= createTree(this as unknown as PageController);
    return this.tree;
  }

  get shownView(): OverviewType | null {
    return this.overview ? this.lastViewOpened : null;
  }

  get canChangePages(): boolean {
    return this.editor.isEditing && this.editor.rights.mayChangeSiteMap;
  }
}
