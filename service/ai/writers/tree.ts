import { type TreeAnswer, tree } from '#contract/ai/tree.ts';
import { type TreeNode, treeLines, treeOf, type Wording } from '../tree-lines.ts';
import { writer } from '../writer.ts';

/** What each kind of tree is called in a document, and the field that holds its detail. */
const kinds = {
  people: { flavour: 'orgchart', detail: 'role' },
  work: { flavour: 'wbs', detail: 'owner' },
  pages: { flavour: 'sitemap', detail: 'url' },
} as const;

type KindKey = keyof typeof kinds;

const kindOf = (flavour: unknown) => (Object.keys(kinds) as KindKey[]).find((each) => kinds[each].flavour === flavour);

export default writer({
  asked: ['QZ_TreeDiagram_ID'],
  answers: tree,
  examples(all, { data }) {
    const wanted = kindOf(data.designType);
    const kindIn = ({ answer }: (typeof all)[number]) => (answer as TreeAnswer).kind;
    // One of each is enough to choose between them. Those with content show a conversion.
    return all.filter((example, index) => {
      if (example.content) return true;
      return wanted ? kindIn(example) === wanted : all.findIndex((each) => kindIn(each) === kindIn(example)) === index;
    });
  },
  reply({ title, kind, root }, { data }) {
    const { flavour, detail } = kinds[kindOf(data.designType) ?? kind];
    type Written = { readonly name: string; readonly detail: string; readonly below?: readonly Written[] };
    const write = ({ name, detail: text, below = [] }: Written): TreeNode => {
      const seen = new Set<string>();
      const isNew = ({ name, detail }: Written) => seen.size < seen.add(JSON.stringify([name, detail])).size;
      return { id: crypto.randomUUID(), name, [detail]: text.trim(), children: below.filter(isNew).map(write) };
    };
    return { generatedtree: JSON.stringify({ title, designType: flavour, nodeData: write(root) }) };
  },
  changes: {
    as: 'lines',
    read(present) {
      const { type, title, tree } = Object(present);
      return { title: String(title ?? ''), lines: treeLines(tree, wordingOf(type)) };
    },
    write({ title, lines }, present) {
      const { type, tree } = Object(present);
      return { generatedtree: JSON.stringify({ title, designType: type, nodeData: treeOf(lines, wordingOf(type)) ?? tree }) };
    },
  },
});

/** As in "Tickets | /visit/tickets". */
function wordingOf(flavour: unknown): Wording {
  const { detail } = kinds[kindOf(flavour) ?? 'pages'];
  return {
    say: (node) =>
      [node.name, node[detail]]
        .filter(Boolean)
        .map((text) => String(text).replaceAll(/[|\s]+/g, ' '))
        .join(' | '),
    hear(text, isNew) {
      const [name = '', said] = text.split(/\s*\|\s*/);
      return { ...(name && { name }), ...((said !== undefined || isNew) && { [detail]: said ?? '' }) };
    },
  };
}
