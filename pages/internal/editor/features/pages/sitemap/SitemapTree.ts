import { htmlUnescape } from '#common/utils/escaping.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { quotedWords } from '#common/utils/text.ts';
import { confirm } from '#common/widgets/questions.ts';
import { OrderedList } from '#editor/model/OrderedList.ts';
import { QZ_Node } from './QZ_Node.ts';
import { GenerateXML, parseXML } from './sitemap-xml.ts';

/** The nodes of a sitemap. While it is read-only they can be folded, and nothing else: no change would be kept. */
export abstract class SitemapTree {
  rootnode = new QZ_Node();
  readonly = false;

  abstract redrawTree(): void;

  /** The tree as text. @public */
  get sitemapData(): string {
    return `<sitemap size='medium'>${GenerateXML(this.rootnode)}</sitemap>`;
  }

  /** Takes over a tree that was written as text. @public */
  parseXML(text: string): void {
    this.rootnode = parseXML(text);
  }

  /** What is folded away is not found. */
  findNodebyID(id: string, node = this.rootnode): QZ_Node | undefined {
    if (node.id === id) return node;
    for (const child of node.children) {
      const found = this.findNodebyID(id, child);
      if (found) return found;
    }
    return undefined;
  }

  /** All beneath it is open when it next unfolds. */
  CollapseNode(node: QZ_Node): void {
    if (node.getChildrenCount() === 0) return;
    this.ExpandNode(node);
    [node._children, node.children] = [node.children, new OrderedList()];
    node.expcolstate = 'collapsed';
  }

  ExpandNode(node: QZ_Node): void {
    if (node._children.size() > 0) [node.children, node._children] = [node._children, new OrderedList()];
    node.expcolstate = 'open';
    for (const child of node.children) this.ExpandNode(child);
  }

  addNodeUI(id: string, parentId: string): void {
    const parent = this.findNodebyID(parentId);
    if (parent && !this.readonly) this.appendTo(parent, Object.assign(new QZ_Node(), { id }));
  }

  /** Asks first. Answers the ids that are gone, the node's own first. */
  async deleteNode(id: string): Promise<string[] | false> {
    if (this.readonly) return false;
    const node = this.findNodebyID(id);
    if (!node?.parent) return [];
    const question = `Do you want to delete the node '${quotedWords(htmlUnescape(node.name))}' and its children including their data ?`;
    if (!(await confirm(question, { action: 'Delete', danger: true }))) return [];
    node.parent.children.removeItem(node);
    this.Save();
    return withAllBeneath(node).map((each) => each.id);
  }

  /** Moves a node, with all beneath it, under another. */
  dropNodeUI(drag: QZ_Node, drop: QZ_Node): void {
    if (drop === drag.parent || !this.IsDropAcceptable(drag, drop)) return;
    drag.parent?.children.removeItem(drag);
    this.appendTo(drop, drag);
  }

  /** Moves a node, with all beneath it, behind another. The root has no neighbours. */
  moveNodeUI(dragId: string, targetId: string): void {
    const [drag, target] = [this.findNodebyID(dragId), this.findNodebyID(targetId)];
    if (!drag || !target?.parent || !this.IsDropAcceptable(drag, target)) return;
    drag.parent?.children.removeItem(drag);
    drag.parent = target.parent;
    const siblings = target.parent.children.data;
    target.parent.children = new OrderedList(siblings.toSpliced(siblings.indexOf(target) + 1, 0, drag));
    this.Save();
  }

  Save(): void {
    this.redrawTree();
  }

  /** Tells the user when the target lies beneath what is dragged. */
  private IsDropAcceptable(drag: QZ_Node, target: QZ_Node): boolean {
    if (this.readonly || target === drag) return false;
    const isBeneath = withAllBeneath(drag).includes(target);
    if (isBeneath) display_ActionIndicator('Cannot drop parent to its own children');
    return !isBeneath;
  }

  private appendTo(parent: QZ_Node, node: QZ_Node): void {
    if (parent.expcolstate === 'collapsed') this.ExpandNode(parent);
    parent.append(node);
    this.Save();
  }
}

export const withAllBeneath = (node: QZ_Node): QZ_Node[] => [node, ...node.allChildren.flatMap(withAllBeneath)];
