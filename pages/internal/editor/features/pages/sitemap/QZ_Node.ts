import { OrderedList } from '#editor/model/OrderedList.ts';

export const sitemapSize = { NODE_WIDTH: 176, NODE_HEIGHT_with_THUMB: 142, NODE_HEIGHT_without_THUMB: 36 };

/** The project, a folder or a page in the sitemap. */
export class QZ_Node {
  /** The id of the page, or of the project. */
  id = '';
  /** Name and address are held escaped. */
  name = '';
  url = '';
  status = '';
  icon = '';
  /** The address of its picture; empty where it has no room for one. */
  thumbnail = '';
  /** "project", "folder" or "page". */
  thumbnailType = '';
  backgroundColor = '';
  fontColor = '';
  width = sitemapSize.NODE_WIDTH;
  height = sitemapSize.NODE_HEIGHT_without_THUMB;
  parent: QZ_Node | null = null;
  /** The children that show. */
  children = new OrderedList<QZ_Node>();
  /** The children that are folded away. */
  _children = new OrderedList<QZ_Node>();
  expcolstate: '' | 'open' | 'collapsed' = '';

  // The layout sets these.
  level = 0;
  XPos = 0;
  YPos = 0;
  /** The position beside its siblings; `modifier` is how far all beneath it is shifted. */
  prelim = 0;
  modifier = 0;
  /** The node to the left on the same level, also across subtrees. */
  leftNeighbor: QZ_Node | null = null;
  /** @public */
  rightNeighbor: QZ_Node | null = null;

  getChildrenCount(): number {
    return this.children.size();
  }

  getFirstChild(): QZ_Node | null {
    return this.children.data[0] ?? null;
  }

  getChildrenCenter(): number {
    const [first, last] = [this.children.data[0], this.children.data.at(-1)];
    return first && last ? (first.prelim + last.prelim + last.width) / 2 : 0;
  }

  /** The children, whether they show or not. */
  get allChildren(): QZ_Node[] {
    return [...this.children, ...this._children];
  }

  append(child: QZ_Node): void {
    child.parent = this;
    this.children.addItem(child);
  }
}
