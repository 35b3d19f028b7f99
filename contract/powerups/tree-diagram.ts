import { isRecord, recordsIn } from '../plain-data.ts';
import type { DocumentChanges, DocumentForm } from './document.ts';
import { giveIds } from './planning.ts';
import { type Branch, deleteBranch, dropBranch, findNodeById, findParentNode, insertBeside, nodesOf } from './tree.ts';
import { type Flavour, flavours } from './tree-flavours.ts';

/** A named block within a node, such as the head of a page. */
export interface NodeSection {
  id: string;
  name: string;
  background: string;
}

export interface TreeNode extends Branch<TreeNode> {
  name: string;
  root?: true;
  /** Absolute, a bare domain, or a path that begins with "/". */
  url: string;
  /** A status of the flavour, or "none". */
  status: string;
  role: string;
  department: string;
  note: string;
  owner: string;
  /** Empty for the colour of the theme. */
  backgroundColor: string;
  image: string;
  imageType: '' | 'icon' | 'image';
  /** Whether its sections show. */
  blockVisibility: boolean;
  blocks: NodeSection[];
}

/** What a node is made of: only what it is to have. */
export type Seed = Partial<Omit<TreeNode, 'children'>> & { readonly children?: readonly Seed[] };

export interface TreeDocument {
  /** The root; none as long as no flavour is chosen. */
  nodeData?: TreeNode | undefined;
  theme?: string;
}

const texts = ['url', 'role', 'department', 'note', 'owner', 'backgroundColor', 'image', 'imageType'] as const;

/** A text that cannot be read holds no tree. */
export const treeForm: DocumentForm = {
  read(text) {
    try {
      const value: unknown = JSON.parse(decodeURIComponent(text));
      return Object(value).treeData ?? {};
    } catch {
      return {};
    }
  },
  write(document) {
    const { nodeData, theme } = document as TreeDocument;
    if (!nodeData) return '';
    return encodeURIComponent(JSON.stringify({ treeData: { nodeData: serializeNode(nodeData), theme: theme || 'default' } }));
  },
};

export function readTree(value: unknown, flavour: Pick<Flavour, 'defaultNodeName'>): TreeDocument {
  const { nodeData, theme } = Object(value);
  return { nodeData: isRecord(nodeData) ? normalizeNode(nodeData, flavour) : undefined, theme: String(theme ?? 'default') };
}

/** Completes the fields of a tree. Whoever reads the same tree finds the same ids for nodes that lack one. */
export function normalizeNode(root: Seed | Record<string, unknown>, { defaultNodeName }: Pick<Flavour, 'defaultNodeName'>): TreeNode {
  const normalize = (node: Record<string, unknown>, isRoot: boolean): TreeNode => ({
    id: idOf(node),
    name: textOr(node.name, defaultNodeName),
    ...(isRoot && { root: true as const }),
    ...(Object.fromEntries(texts.map((name) => [name, textOr(node[name], '')])) as Pick<TreeNode, (typeof texts)[number]>),
    status: textOr(node.status, '') || 'none',
    blockVisibility: node.blockVisibility !== false,
    blocks: recordsIn(node.blocks).map((block) => ({
      id: idOf(block),
      name: textOr(block.name, '') || 'Section',
      background: textOr(block.background, ''),
    })),
    children: recordsIn(node.children).map((child) => normalize(child, false)),
  });
  const tree = normalize(root as Record<string, unknown>, true);
  const nodes = nodesOf(tree);
  giveIds(nodes as unknown as Record<string, unknown>[], 'node');
  for (const { blocks } of nodes) giveIds(blocks as unknown as Record<string, unknown>[], 'section');
  return tree;
}

/** The stored form of a tree, without empty fields. */
export function serializeNode(node: TreeNode): object {
  const { id, name, children, root, url, status, role, department, note, owner, backgroundColor, image, imageType, blocks } = node;
  const filled = (fields: Record<string, string>) => Object.fromEntries(Object.entries(fields).filter(([, text]) => text));
  return {
    id,
    name,
    children: children.map(serializeNode),
    ...(root && { root }),
    ...filled({ url, status: status === 'none' ? '' : status, role, department, note, owner, backgroundColor }),
    ...(image && { image, imageType }),
    ...(!node.blockVisibility && { blockVisibility: false }),
    ...(blocks.length > 0 && { blocks: blocks.map(({ id, name, background }) => ({ id, name, background })) }),
  };
}

/** What a tree of this flavour begins with. */
export function starterDoc({ starterRoot, starterChildren }: Flavour): Seed {
  const children = starterChildren.map((name, index) => ({ id: `node${index + 1}`, name, children: [] }));
  return { id: 'root', name: starterRoot, children };
}

/**
 * What a text that has become `after` was before anybody wrote in it: the first tree of a flavour, or none yet where a whole one came. So
 * whoever begins a little later leaves what others have written in theirs.
 */
export function firstTree(after: string, flavour: Flavour): string {
  const { nodeData, theme } = readTree(treeForm.read(after), flavour);
  if (!nodeData) return after;
  const starters = [flavour, ...Object.values(flavours)].map((each) =>
    treeForm.write({ nodeData: normalizeNode(starterDoc(each), each), theme }),
  );
  const first = starters.includes(after) ? after : starters[0];
  return first && nodeData.id === 'root' ? first : encodeURIComponent(JSON.stringify({ treeData: { theme } }));
}

type OfNode = { id: string };

/** What can be done to a tree. A node that is gone by then is left alone. */
export const treeDiagramChanges = {
  /** Puts another tree in its place: that of a flavour, of a file, or of the AI. */
  plant(tree: TreeDocument, { root }: { root: Seed }): void {
    tree.nodeData = normalizeNode(withIds(root), { defaultNodeName: '' });
  },
  /** Answers the id of the new node. */
  addChildNode({ nodeData }: TreeDocument, { parentId, ...seed }: { parentId: string } & Seed): string | undefined {
    const node = newNode(seed);
    return findNodeById(nodeData, parentId)?.children.push(node) ? node.id : undefined;
  },
  /** Adds a node behind that one, or beneath the root. Answers its id. */
  addSiblingNode({ nodeData }: TreeDocument, { id, ...seed }: OfNode & Omit<Seed, 'id'>): string | undefined {
    const node = newNode(seed);
    return insertBeside(nodeData, id, node) ? node.id : undefined;
  },
  /** Adds nodes with all below them, beneath that one or behind it. Each has an id of its own. Answers those of the first level. */
  addnodes({ nodeData }: TreeDocument, { id, zone, nodes }: OfNode & { zone: 'child' | 'after'; nodes: readonly Seed[] }): string[] {
    const parent = zone === 'child' || nodeData?.id === id ? findNodeById(nodeData, id) : findParentNode(nodeData, id);
    const added = parent ? nodes.map(withNewIds).map(newNode) : [];
    const at = (parent?.children.findIndex((child) => child.id === id) ?? 0) + 1 || parent?.children.length;
    parent?.children.splice(at ?? 0, 0, ...added);
    return added.map((node) => node.id);
  },
  /** Deletes a node with all that hangs from it. Answers the id of its parent. The root stays. */
  deleteNode: ({ nodeData }: TreeDocument, { id }: OfNode): string | undefined => deleteBranch(nodeData, id)?.id,
  moveNode: ({ nodeData }: TreeDocument, { dragId, dropId }: Drop): void => dropBranch(nodeData, dragId, dropId, 'child'),
  moveNodeBeside: ({ nodeData }: TreeDocument, { dragId, dropId, after }: Drop & { after: boolean }): void =>
    dropBranch(nodeData, dragId, dropId, after ? 'after' : 'before'),

  /** Changes only the given fields. */
  updateNode: (tree: TreeDocument, { id, node }: OfNode & { node: Partial<Omit<TreeNode, 'id' | 'children' | 'root'>> }): void =>
    set(tree, id, node),
  /** An empty colour is that of the theme. */
  setcolor: (tree: TreeDocument, { id, color }: OfNode & { color: string }): void => set(tree, id, { backgroundColor: color }),
  setimage: (tree: TreeDocument, { id, ...picked }: OfNode & Pick<TreeNode, 'image' | 'imageType'>): void => set(tree, id, picked),
  removeimage: (tree: TreeDocument, { id }: OfNode): void => set(tree, id, { image: '', imageType: '' }),

  /** Answers the id of the new section. */
  addsection({ nodeData }: TreeDocument, { id, name = 'Section' }: OfNode & { name?: string }): string {
    const section = { id: crypto.randomUUID(), name, background: '' };
    findNodeById(nodeData, id)?.blocks.push(section);
    return section.id;
  },
  updatesection({ nodeData }: TreeDocument, { id, sectionId, section }: OfNode & OfSection & { section: Partial<NodeSection> }): void {
    const found = findNodeById(nodeData, id)?.blocks.find((block) => block.id === sectionId);
    Object.assign(found ?? {}, section, { id: sectionId });
  },
  deletesection(tree: TreeDocument, { id, sectionId }: OfNode & OfSection): void {
    const blocks = findNodeById(tree.nodeData, id)?.blocks ?? [];
    set(tree, id, { blocks: blocks.filter((block) => block.id !== sectionId) });
  },
} satisfies DocumentChanges<TreeDocument>;

type Drop = { dragId: string; dropId: string };
type OfSection = { sectionId: string };

function set({ nodeData }: TreeDocument, id: string, fields: Partial<TreeNode>): void {
  Object.assign(findNodeById(nodeData, id) ?? {}, fields);
}

const newNode = (seed: Seed): TreeNode => {
  const { root: _, ...node } = normalizeNode(withIds(seed), { defaultNodeName: '' });
  return node;
};

const withNewIds = ({ children = [], ...node }: Seed): Seed => ({ ...node, id: '', children: children.map(withNewIds) });

/** Ids that no other node has, whoever makes one at the same moment. */
function withIds({ children = [], ...node }: Seed): Seed {
  return { ...node, id: node.id || crypto.randomUUID(), children: children.map(withIds) };
}

const textOr = (value: unknown, otherwise: string) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : otherwise;
const idOf = ({ id }: Record<string, unknown>) => textOr(id, '');
