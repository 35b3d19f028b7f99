import { guidGenerator } from '#common/utils/ids.ts';
import type { TreeItem } from '#common/widgets/lists/tree-model.ts';
import { OrderedList } from './OrderedList.ts';
import { QZ_Page } from './QZ_Page.ts';

/** A page or folder as trees show it. */
export interface PageItem extends TreeItem {
  readonly page: QZ_Page;
}

let pages = new OrderedList<QZ_Page>();
let roots = new OrderedList<QZ_Page>();

/** The pages and folders of the open project, in tree order: each before those under it. */
export const QZ_PagePool = {
  getPages: (): OrderedList<QZ_Page> => pages,

  getPage: (eid: string): QZ_Page | null => pages.data.find((page) => page.eid === eid) ?? null,

  addPage(page: QZ_Page): void {
    pages.addItem(page);
  },

  /** The pages that are made for others to see, in their order: neither a folder, nor hidden, nor only the ground of other pages. */
  getOffered(): QZ_Page[] {
    const masters = mastersIn(pages.data);
    return pages.data.filter((page) => !page.folder && !page.navHide && !masters.has(page.eid));
  },

  /** The caller gives it its `parentPage`. */
  addNewPage(): QZ_Page {
    return addNew({ pageName: 'New page' });
  },

  addNewFolder(name = 'New folder'): QZ_Page {
    return addNew({ pageName: name, folder: true });
  },

  deletePage(page: QZ_Page): void {
    pages.removeItem(page);
  },

  /** Takes over another order, in which each entry already has its `parentPage`. */
  setPages(next: OrderedList<QZ_Page>): void {
    pages = next;
  },

  /** Rebuilds the tree from the order and the parents. What has lost its parent, or lies in itself, stands at the root. */
  mapPages(): void {
    const byEid = new Map(pages.data.map((page) => [page.eid, page]));
    roots = new OrderedList();
    for (const page of pages) page.children.data.length = 0;
    for (const page of pages) (parentOf(page, byEid)?.children ?? roots).addItem(page);
  },

  getPageMapCollection(): OrderedList<QZ_Page> {
    QZ_PagePool.mapPages();
    return roots;
  },

  /** The whole tree for a tree widget. For who only looks, what lies under a master page stands in its place. */
  getMap: (isViewing = false): PageItem[] =>
    formSiteMap(QZ_PagePool.getPageMapCollection(), isViewing ? mastersIn(pages.data) : new Set<string>()),
};

function formSiteMap(entries: Iterable<QZ_Page>, left: ReadonlySet<string>): PageItem[] {
  return Array.from(entries).flatMap((page): PageItem[] => {
    const children = formSiteMap(page.children, left);
    if (left.has(page.eid)) return children;
    const icon = page.folder ? 'folder' : page.navHide ? 'eye-off' : 'file';
    return [{ id: page.eid, label: page.pageName, icon, children, page }];
  });
}

/** The pages that lie beneath others. Where that is all of them, they are pages like any. */
function mastersIn(all: readonly QZ_Page[]): ReadonlySet<string> {
  const masters = new Set(all.flatMap(({ eid, masterPage }) => (masterPage && masterPage !== eid ? masterPage : [])));
  return all.some(({ eid, folder }) => !folder && !masters.has(eid)) ? masters : new Set();
}

function addNew(fields: Partial<QZ_Page>): QZ_Page {
  const page = Object.assign(new QZ_Page(), { eid: guidGenerator() }, fields);
  page.createPageData();
  pages.addItem(page);
  return page;
}

function parentOf(page: QZ_Page, byEid: Map<string, QZ_Page>): QZ_Page | undefined {
  const parent = byEid.get(page.parentPage);
  const above = new Set<QZ_Page>();
  for (let next = parent; next && !above.has(next); next = byEid.get(next.parentPage)) above.add(next);
  return above.has(page) ? undefined : parent;
}
