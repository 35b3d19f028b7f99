import { mostLines, type TreeAnswer, tree } from '../../../contract/ai/tree.ts';
import { isRecord } from '../../../contract/plain-data.ts';
import { Refusal } from '../../Refusal.ts';
import { kind, type Wanted } from '../kind.ts';

/** What each kind of tree is called in a document, and the field that holds its detail. */
const kinds = {
  people: { flavour: 'orgchart', detail: 'role' },
  work: { flavour: 'wbs', detail: 'owner' },
  pages: { flavour: 'sitemap', detail: 'url' },
} as const;

type Node = Record<string, unknown> & { children: Node[] };

export default kind({
  asked: ['QZ_TreeDiagram_ID'],
  answers: tree,
  reply({ title, kind, lines }, { present }) {
    const { flavour, detail } = kinds[kind];
    const known = nodesIn(Object(present).tree);
    const open: { readonly level: number; readonly node: Node }[] = [];
    for (const line of lines) {
      // What the user has given a node besides, such as a colour, stays with its name.
      const index = known.findIndex(({ node }) => node.name === line.name);
      const [before] = index < 0 ? [] : known.splice(index, 1);
      const text = line.detail.trim();
      const node: Node = { id: crypto.randomUUID(), ...before?.node, name: line.name, [detail]: text, children: [] };
      // There is one root.
      while (open.length > 1 && (open.at(-1)?.level ?? 0) >= line.level) open.pop();
      open.at(-1)?.node.children.push(node);
      open.push({ level: line.level, node });
    }
    return { generatedtree: JSON.stringify({ title, designType: flavour, nodeData: open[0]?.node }) };
  },
  changes: { as: 'whole', read },
});

function read(present: unknown, _wanted: Wanted): TreeAnswer {
  const { type, tree } = Object(present);
  const [name = 'pages'] = (Object.keys(kinds) as (keyof typeof kinds)[]).filter((each) => kinds[each].flavour === type);
  const nodes = nodesIn(tree);
  // Written anew it would lose the rest.
  if (nodes.length > mostLines) throw new Refusal('This tree is too large for the AI to change.');
  const lines = nodes.map(({ node, level }) => ({
    level,
    name: String(node.name ?? ''),
    detail: String(node[kinds[name].detail] ?? ''),
  }));
  return { title: String(Object(present).title ?? ''), kind: name, lines };
}

function nodesIn(tree: unknown, level = 1): { readonly node: Record<string, unknown>; readonly level: number }[] {
  if (!isRecord(tree)) return [];
  const children = Array.isArray(tree.children) ? tree.children : [];
  return [{ node: tree, level }, ...children.flatMap((child) => nodesIn(child, level + 1))];
}
