import { recordsIn } from '#contract/plain-data.ts';
import { type Flavour, flavourOf, statusOf } from '#contract/powerups/tree-flavours.ts';
import { type TreeNodeAnswer, tree } from '../forms/tree.ts';
import { WrongForm } from '../lines/lines.ts';
import { hearParts, type Part, tellParts } from '../lines/parts.ts';
import { type TreeNode, treeLines, treeOf, type Wording } from '../lines/tree-lines.ts';
import { colourIn } from '../pictures/colour-in.ts';
import { writer } from '../writer.ts';

/** What each kind of tree is called in a document. */
const kinds = { people: 'orgchart', work: 'wbs', pages: 'sitemap' } as const;

export default writer({
  asked: ['QZ_TreeDiagram_ID'],
  answers: tree,
  told: () => 'Of people the status is open or leaving, of work todo, doing, done or blocked, of pages draft, review, live or outdated.',
  reply({ title, kind, root }, { data }) {
    const write = ({ colour, sections = [], below = [], ...fields }: TreeNodeAnswer): TreeNode => ({
      id: crypto.randomUUID(),
      ...fields,
      ...(colour && { backgroundColor: colour }),
      ...(sections.length > 0 && { blocks: sections.map((name) => newSection(name)) }),
      children: below.map(write),
    });
    const designType = Object.values(kinds).find((each) => each === data.designType) ?? kinds[kind];
    return { generatedtree: JSON.stringify({ title, designType, nodeData: write(root) }) };
  },
  changes: {
    as: 'lines',
    read(present) {
      const { type, title, tree } = Object(present);
      return { title: String(title ?? ''), lines: treeLines(tree, wordingOf(type)) };
    },
    hint(present) {
      const flavour = flavourOf(Object(present).type);
      const fields = [...Object.keys(flavour.fields), 'colour', ...(flavour.hasSections ? ['sections'] : [])];
      return `The marks say how deep a line stands. Behind a name can stand ${fields.map((name) => `"${name}: …"`).join(', ')} and "status: …", which is one of: ${labelsOf(flavour).join(', ')}.`;
    },
    write({ title, lines }, present) {
      const { type, tree } = Object(present);
      return { generatedtree: JSON.stringify({ title, designType: type, nodeData: treeOf(lines, wordingOf(type)) ?? tree }) };
    },
  },
});

const newSection = (name: string) => ({ id: crypto.randomUUID(), name, background: '' });

const labelsOf = ({ statuses }: Flavour) => Object.values(statuses).map(({ label }) => label);

/** As in "Tickets | url: /visit/tickets | status: In review | sections: Prices, Groups". */
function wordingOf(key: unknown): Wording {
  const parts = partsOf(flavourOf(key));
  return {
    say: (node) => tellParts(node, parts),
    hear(text, node) {
      const item = { ...node };
      hearParts(item, text, parts);
      return item;
    },
  };
}

type Fields = Record<string, unknown>;

/** All that its panel offers. */
function partsOf(flavour: Flavour): readonly Part<Fields>[] {
  const field = (name: string, key = name): Part<Fields> => ({
    name,
    say: (node) => node[key],
    hear: (node, text) => void Object.assign(node, { [key]: text }),
  });
  return [
    { ...field('name'), name: undefined },
    ...['role', 'department', 'owner', 'url', 'note'].map((name) => field(name)),
    { ...field('colour', 'backgroundColor'), hear: (node, text) => void Object.assign(node, { backgroundColor: colourIn(text) ?? '' }) },
    {
      name: 'status',
      say: ({ status }) => statusOf(flavour, String(status))?.label,
      hear(node, text) {
        const known = Object.keys(flavour.statuses).find((each) => isSameText(statusOf(flavour, each)?.label, text));
        if (text && !known) throw new WrongForm(`“${text}” is no status here. They are: ${labelsOf(flavour).join(', ')}.`);
        node.status = known ?? 'none';
      },
    },
    {
      name: 'sections',
      say: ({ blocks }) =>
        recordsIn(blocks)
          .map(({ name }) => String(name))
          .join(', '),
      hear(node, text) {
        const before = recordsIn(node.blocks);
        const names = text.split(/,\s+/).filter(Boolean);
        node.blocks = names.map((name) => {
          const at = before.findIndex((block) => block.name === name);
          return at < 0 ? newSection(name) : before.splice(at, 1)[0];
        });
      },
    },
  ];
}

const isSameText = (one: string | undefined, other: string) => one?.toLowerCase() === other.trim().toLowerCase();
