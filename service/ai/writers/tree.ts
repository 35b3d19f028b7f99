import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { recordsIn } from '#contract/plain-data.ts';
import { type Flavour, flavourOf, flavours, statusOf } from '#contract/powerups/tree-flavours.ts';
import { WrongForm } from '../lines/lines.ts';
import { colourPart, textPart, wordingOf } from '../lines/parts.ts';
import { type AnyTreeNode, treeLines, treeOfLines } from '../lines/tree-lines.ts';
import { writer } from '../writer.ts';

const statuses = Object.values<Flavour>(flavours).flatMap((flavour) => Object.keys(flavour.statuses)) as [string, ...string[]];
const text = z.string().optional();

const node = z
  .object({
    name,
    role: text,
    department: text,
    /** The person who does a task. */
    owner: text,
    url: text,
    /** Whatever has no field of its own. */
    note: text,
    status: z.enum(statuses).optional(),
    colour: hex.optional(),
    /** Parts of a page. */
    sections: z.array(name).optional(),
    get below() {
      return z.array(node).optional();
    },
  })
  .meta({ id: 'node' });

/** A tree as a model writes it. */
const tree = z.object({ title: z.string(), kind: z.enum(['people', 'work', 'pages']), root: node });

type TreeNodeAnswer = z.output<typeof node>;

/** What each kind of tree is called in a document. */
const kinds = { people: 'orgchart', work: 'wbs', pages: 'sitemap' } as const;

export default writer({
  asked: ['QZ_TreeDiagram_ID'],
  answers: tree,
  told: () => 'Of people the status is open or leaving, of work todo, doing, done or blocked, of pages draft, review, live or outdated.',
  reply({ title, kind, root }, { data }) {
    const write = ({ colour, sections = [], below = [], ...fields }: TreeNodeAnswer): AnyTreeNode => ({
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
      return { title: String(title ?? ''), lines: treeLines(tree, wordingFor(type)) };
    },
    hint(present) {
      const flavour = flavourOf(Object(present).type);
      const fields = [...Object.keys(flavour.fields), 'colour', ...(flavour.hasSections ? ['sections'] : [])];
      return `The marks say how deep a line stands. Behind a name can stand ${fields.map((name) => `"${name}: …"`).join(', ')} and "status: …", which is one of: ${labelsOf(flavour).join(', ')}.`;
    },
    write({ title, lines }, present) {
      const { type, tree } = Object(present);
      return { generatedtree: JSON.stringify({ title, designType: type, nodeData: treeOfLines(lines, wordingFor(type)) ?? tree }) };
    },
  },
});

const newSection = (name: string) => ({ id: crypto.randomUUID(), name, background: '' });

const labelsOf = ({ statuses }: Flavour) => Object.values(statuses).map(({ label }) => label);

/** All that its panel offers, as in "Tickets | url: /visit/tickets | status: In review | sections: Prices, Groups". */
function wordingFor(key: unknown) {
  const flavour = flavourOf(key);
  return wordingOf<Record<string, unknown>>([
    textPart('name'),
    ...['role', 'department', 'owner', 'url', 'note'].map((name) => textPart<Record<string, unknown>>(name, name)),
    colourPart('backgroundColor'),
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
  ]);
}

const isSameText = (one: string | undefined, other: string) => one?.toLowerCase() === other.trim().toLowerCase();
