/*
 * Keeps a tree as nested nodes with a name and one detail, whose field depends on the kind of
 * tree. `reply` builds the nodes of a new tree from the nested answer. A present tree passes
 * through `read` as one line for each node, and `write` nests the lines again, by their marks and
 * by where their nodes stood before.
 */
import { type TreeAnswer, tree } from '../../../contract/ai/tree.ts';
import { isRecord } from '../../../contract/plain-data.ts';
import { kind, type Line } from '../kind.ts';
import { marksIn } from '../lines.ts';

/** What each kind of tree is called in a document, and the field that holds its detail. */
const kinds = {
  people: { flavour: 'orgchart', detail: 'role' },
  work: { flavour: 'wbs', detail: 'owner' },
  pages: { flavour: 'sitemap', detail: 'url' },
} as const;

type KindKey = keyof typeof kinds;

const kindOf = (flavour: unknown) => (Object.keys(kinds) as KindKey[]).find((each) => kinds[each].flavour === flavour);

type Node = Record<string, unknown> & { children: Node[] };

/** A node of the tree that is there, and how deep it stands. */
interface Known {
  readonly node: Record<string, unknown>;
  /**
   * Undefined for the root. `write` finds the old parent by identity, so the lines must carry
   * these very objects.
   */
  readonly above: Known | undefined;
  readonly level: number;
}

export default kind({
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
    // A known design type of the board wins over the kind that the model chose.
    const { flavour, detail } = kinds[kindOf(data.designType) ?? kind];
    type Written = { readonly name: string; readonly detail: string; readonly below?: readonly Written[] };
    const write = ({ name, detail: text, below = [] }: Written): Node => {
      const seen = new Set<string>();
      // The size on the left is taken before the add, so a repeated entry compares equal and is
      // dropped. The set belongs to one parent: the same entry below another one stays.
      const isNew = ({ name, detail }: Written) => seen.size < seen.add(JSON.stringify([name, detail])).size;
      return { id: crypto.randomUUID(), name, [detail]: text.trim(), children: below.filter(isNew).map(write) };
    };
    return { generatedtree: JSON.stringify({ title, designType: flavour, nodeData: write(root) }) };
  },
  changes: { as: 'lines', read, write },
});

function read(present: unknown): { title: string; lines: Line[] } {
  const { type, title, tree } = Object(present);
  const lines = nodesIn(tree).map((known) => ({ text: lineOf(known, type), level: known.level, of: known }));
  return { title: String(title ?? ''), lines };
}

/** As in "> > Tickets | /visit/tickets". */
function lineOf({ node, level }: Known, type: unknown): string {
  // A bar or line break inside a name would be read as a separator or a new line, so both become a
  // space.
  const texts = [node.name, node[detailOf(type)]].filter(Boolean).map((text) => String(text).replaceAll(/[|\s]+/g, ' '));
  return '> '.repeat(level) + texts.join(' | ');
}

/** What has not moved stays below what it was below. */
function write({ title, lines }: { title: string; lines: readonly Line[] }, present: unknown): Record<string, unknown> {
  const { type, tree } = Object(present);
  const placed: { readonly level: number; readonly node: Node; readonly of: unknown }[] = [];
  for (const { text, of, hasMoved } of lines) {
    const known = of as Known | undefined;
    const isSame = known !== undefined && lineOf(known, type) === text;
    // "> > Tickets | /visit" gives "Tickets" and "/visit". Without a bar the detail is undefined,
    // and a known node then keeps the one it has.
    const [name = '', detail] = text.replace(/^[>\s]*/, '').split(/\s*\|\s*/);
    const written = { ...(name && { name }), ...((detail !== undefined || !known) && { [detailOf(type)]: detail ?? '' }) };
    // The order counts: a known node brings its old id over the new one, edited words replace the
    // old, and the children start empty because their own lines add them again.
    const node: Node = { id: crypto.randomUUID(), ...known?.node, ...(!isSame && written), children: [] };
    // Without marks a line stands where the old one did, or beside the one before it.
    const level = (!isSame && marksIn(text)) || known?.level || placed.at(-1)?.level || 1;
    const isLeft = level === known?.level && !hasMoved;
    // A line that has not moved goes back to its old parent if that is still there, otherwise
    // below the nearest earlier line of a lower level, and at last below the root. The first line
    // finds nothing and becomes the root.
    const above = placed.find((each) => isLeft && each.of === known.above) ?? placed.findLast((each) => each.level < level) ?? placed[0];
    above?.node.children.push(node);
    // The level comes from the parent and not from the marks: a line with four marks right after
    // one of level 1 is stored as level 2.
    placed.push({ level: above ? above.level + 1 : 0, node, of: known });
  }
  // With no lines at all the old tree stays.
  return { generatedtree: JSON.stringify({ title, designType: type, nodeData: placed[0]?.node ?? tree }) };
}

const detailOf = (flavour: unknown) => kinds[kindOf(flavour) ?? 'pages'].detail;

/**
 * Lists a parent before its children, which `write` relies on: a parent must be placed before
 * anything can go below it. What is not a record is skipped.
 */
function nodesIn(node: unknown, above?: Known): Known[] {
  if (!isRecord(node)) return [];
  const known: Known = { node, above, level: above ? above.level + 1 : 0 };
  const children = Array.isArray(node.children) ? node.children : [];
  return [known, ...children.flatMap((child) => nodesIn(child, known))];
}
