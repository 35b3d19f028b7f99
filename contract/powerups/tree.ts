/** What has others of its kind beneath it. */
export interface Branch<Node> {
  id: string;
  children: Node[];
}

/** A node before its children, and these in their order. */
export function nodesOf<Node extends Branch<Node>>(root: Node | undefined): Node[] {
  const nodes: Node[] = [];
  const left = root ? [root] : [];
  for (let node = left.pop(); node; node = left.pop()) {
    nodes.push(node);
    for (let index = node.children.length - 1; index >= 0; index--) left.push(node.children[index] as Node);
  }
  return nodes;
}

export const findNodeById = <Node extends Branch<Node>>(root: Node | undefined, id: string): Node | undefined =>
  nodesOf(root).find((node) => node.id === id);

/** The root has none. */
export const findParentNode = <Node extends Branch<Node>>(root: Node | undefined, id: string): Node | undefined =>
  nodesOf(root).find(({ children }) => children.some((child) => child.id === id));

/** Whether a node lies somewhere beneath another one, or is that one. */
export const isWithin = <Node extends Branch<Node>>(around: Node | undefined, id: string): boolean =>
  findNodeById(around, id) !== undefined;

/** The root alone is level 1. */
export const treeDepth = <Node extends Branch<Node>>(root: Node): number => {
  let depth = 0;
  for (let level = [root]; level.length > 0; level = level.flatMap(({ children }) => children)) depth++;
  return depth;
};

/** The position of a dropped branch beside or below a node. It is named by that node: a co-editor may have moved others meanwhile. */
export type DropZone = 'before' | 'child' | 'after';

/** Whether a branch may become a child of that node. A branch that is its child already may not, and none lands within itself. */
export function isDropAcceptable<Node extends Branch<Node>>(root: Node | undefined, dragId: string, dropId: string): boolean {
  const dragged = findNodeById(root, dragId);
  return dragged !== undefined && isWithin(root, dropId) && !isWithin(dragged, dropId) && findParentNode(root, dragId)?.id !== dropId;
}

/** Whether the branch may stand beside that node; its own list counts too. Nothing stands beside the root. */
export function isBesideDropAcceptable<Node extends Branch<Node>>(root: Node | undefined, dragId: string, dropId: string): boolean {
  const dragged = findNodeById(root, dragId);
  return dragged !== undefined && findParentNode(root, dropId) !== undefined && !isWithin(dragged, dropId);
}

/** Moves a branch, unless that place would not take it. */
export function dropBranch<Node extends Branch<Node>>(root: Node | undefined, dragId: string, dropId: string, zone: DropZone): void {
  const isAcceptable = zone === 'child' ? isDropAcceptable : isBesideDropAcceptable;
  const from = findParentNode(root, dragId);
  const to = zone === 'child' ? findNodeById(root, dropId) : findParentNode(root, dropId);
  if (!from || !to || !isAcceptable(root, dragId, dropId)) return;
  const [branch] = from.children.splice(indexIn(from, dragId), 1);
  const index = zone === 'child' ? to.children.length : indexIn(to, dropId) + (zone === 'after' ? 1 : 0);
  if (branch) to.children.splice(index, 0, branch);
}

/** Answers the node that it hung from; nothing for the root, which stays, and for what is gone. */
export function deleteBranch<Node extends Branch<Node>>(root: Node | undefined, id: string): Node | undefined {
  const parent = findParentNode(root, id);
  parent?.children.splice(indexIn(parent, id), 1);
  return parent;
}

/** Puts a node behind its sibling, or beneath the root where that is the sibling. False when the sibling is gone. */
export function insertBeside<Node extends Branch<Node>>(root: Node | undefined, id: string, node: Node): boolean {
  const parent = root?.id === id ? root : findParentNode(root, id);
  parent?.children.splice(parent.id === id ? parent.children.length : indexIn(parent, id) + 1, 0, node);
  return parent !== undefined;
}

const indexIn = <Node extends Branch<Node>>({ children }: Node, id: string) => children.findIndex((child) => child.id === id);

/** The node to which an arrow key leads: the parent, the first child or a sibling. */
export function neighbourOf<Node extends Branch<Node>>(
  root: Node | undefined,
  id: string,
  key: string,
  isFolded = false,
): Node | undefined {
  const parent = findParentNode(root, id);
  if (key === 'ArrowUp') return parent;
  if (key === 'ArrowDown') return isFolded ? undefined : findNodeById(root, id)?.children[0];
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
  return parent && step ? parent.children[indexIn(parent, id) + step] : undefined;
}
