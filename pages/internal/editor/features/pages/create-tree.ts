/*
 * Builds the tree that lists the project's pages and turns what the user does in it into calls on
 * the page controller. It changes no page itself: each callback hands its item or page on, and the
 * controller does the work. The right to change pages is read inside the callbacks rather than
 * once when the tree is built, so a later change of it needs no new tree. The button in a row and
 * the right click open the same menu.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { Tree } from '#common/widgets/lists/tree.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import type { PageItem } from '../../model/QZ_PagePool.ts';
import { commentBadge, pagePicture } from '../../window/page-picture.ts';
import type { PageController } from './PageController.ts';

/** The tree of pages, in which they are opened, renamed and moved. Each has a menu, also by a right click. */
export function createTree(pages: PageController): Tree<PageItem> {
  const { editor } = pages;
  const more =
    (item: PageItem) =>
    ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, menuOf(item, pages));
  const tree = new Tree<PageItem>({
    label: 'Pages',
    isCurrent: ({ page }) => page === editor.page,
    // Opens a page only when exactly one item is selected. With several, as for a move, `other` is
    // set and the open page stays.
    onSelect: ([item, other]) => item && !other && void pages.pageItemClick(item),
    canRename: () => pages.canChangePages,
    onRename: ({ page }, name) => void pages.giveName(page, name),
    canDrag: () => pages.canChangePages,
    onMove: (items) => void pages.onDragEnd(items),
    onDelete: ([item, other]) => item && !other && pages.canChangePages && void pages.deletePage(item.page),
    tools: (item) => [
      commentBadge(item.page.comments),
      !item.page.folder && !item.page.navHide && editor.isEditing
        ? html`<button class="qz-tool is-small" aria-label="Preview" @click=${() => pages.previewPage(item)}>${icon('player-play')}</button>`
        : nothing,
      pages.canChangePages
        ? html`<button class="qz-tool is-small" aria-label="More" aria-haspopup="menu" @click=${more(item)}>${icon('dots')}</button>`
        : nothing,
    ],
    // Does not look at `displayPageThumbnail`: `toggleThumbnail` changes the row height between 29
    // and 136 instead.
    below: ({ page }) => (page.folder ? nothing : html`<div class="pages-picture">${pagePicture(page)}</div>`),
  });
  const { element } = tree;
  element.addEventListener('contextmenu', (event) => {
    const item = tree.itemAt(event);
    if (item && pages.canChangePages) openMenu(event, menuOf(item, pages));
  });
  return tree;
}

/**
 * Each entry acts on the item whose menu this is, whatever is selected in the tree. For a folder
 * the two page entries come out as `false`.
 */
function menuOf({ id, page }: PageItem, pages: PageController): MenuItem[] {
  return [
    { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => pages.treeview.rename(id) },
    !page.folder && { label: 'Duplicate', icon: 'copy', run: () => void pages.duplicatePage(page, { names: true }) },
    !page.folder && {
      label: page.navHide ? 'Show in viewer' : 'Hide in viewer',
      icon: page.navHide ? 'eye' : 'eye-off',
      run: () => void pages.toggleNavHideHandler(page),
    },
    'line',
    { label: 'Delete', icon: 'trash', shortcut: 'Del', danger: true, run: () => void pages.deletePage(page) },
  ];
}
