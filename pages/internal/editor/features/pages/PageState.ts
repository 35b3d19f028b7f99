import { QZ_Permission } from '../../../common/QZ_Permission.ts';
import type { Tree } from '../../../common/widgets/tree.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { PageItem } from '../../model/QZ_PagePool.ts';
import { createTree } from './create-tree.ts';
import type { PageController } from './PageController.ts';

/** What the topics of the page controller share. */
export class PageState {
  /** The page that was chosen last. */
  selectedPage: QZ_Page | null = null;
  displayPageThumbnail = false;
  /** What the search field holds. */
  search = '';
  /** What the tree was last made of. */
  listed = '';
  private tree: Tree<PageItem> | undefined;

  constructor(readonly editor: EditorController) {}

  /** Made when it is first shown. */
  get treeview(): Tree<PageItem> {
    this.tree ??= createTree(this as unknown as PageController);
    return this.tree;
  }

  get canChangePages(): boolean {
    const { isEditing, projectObj } = this.editor;
    return isEditing && !qz_main.SUGGESTMODE && !QZ_Permission.deny(projectObj, 'canChangeSiteMap');
  }
}
