/*
 * Sends one flowchart, as JSON text, through the editor's AI tools and sets that against parsing
 * the same text, laying it out with the same arranging function and drawing plain SVG. Editor and
 * tools are loaded once, before any run. Both sides time up to a painted frame and then take their
 * drawing away, so that runs do not pile up on the page.
 */
import type { Diagram } from '#contract/diagram.ts';
import { arrangeDiagram } from '#editor/generating/diagrams/arrange.ts';
import { loadAITools } from '#editor/generating/load-ai-tools.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openCanvas } from './support/dragging.ts';

const [nodes, links] = [amount(100, 10), amount(150, 15)];
const { editor } = await openCanvas(0);
const tools = await loadAITools(editor);
const diagram: Diagram = {
  title: 'Steps',
  diagramType: 'flowchart',
  nodeDataArray: Array.from({ length: nodes }, (_, index) => ({ key: `n${index}`, text: `Step ${index}` })),
  linkDataArray: Array.from({ length: links }, (_, index) => {
    // Targets go round from n1 to the last node and never name n0, which stays the root.
    const to = 1 + (index % (nodes - 1));
    // The first 99 links make a binary tree, as n2 and n3 both hang on n1. The other 51 start at
    // eight tenths of their target, so n5 also gets a link from n4. A source is always lower than
    // its target, hence there are no cycles, though a pair may occur twice, such as n0 to n1.
    return { from: `n${Math.floor((to * (index < nodes - 1 ? 5 : 8)) / 10)}`, to: `n${to}`, text: '' };
  }),
};
const generateddiagram = JSON.stringify(diagram);

/**
 * Measures from the text of a diagram of 100 steps and 150 links to its picture, against its layout and as many bare SVG shapes and paths.
 */
export default { limit: 1.6, ours, bare } satisfies Benchmark;

async function ours(): Promise<number> {
  const start = performance.now();
  await tools.showResults({ aitype: 'genflow', data: { generateddiagram } });
  await painted();
  // The clock stops here, so that clearing the page for the next run does not count.
  const time = performance.now() - start;
  const { page } = editor;
  for (const component of page?.childComponents.toArray() ?? []) page?.removeComponent(component.eid);
  await painted();
  return time;
}

async function bare(): Promise<number> {
  const start = performance.now();
  const { nodeDataArray, linkDataArray } = JSON.parse(generateddiagram) as Diagram;
  const waysFrom = (key: string) => linkDataArray.filter(({ from }) => from === key);
  // A node that more than one link leaves counts as a question and gets a larger block in the
  // layout.
  const isQuestion = (key: string) => waysFrom(key).length > 1;
  const blocks = nodeDataArray.map(({ key }) => (isQuestion(key) ? { key, width: 210, height: 90 } : { key, width: 180, height: 56 }));
  // The ways out of a question leave at the bottom, the right and the left in the order of the
  // links, and any further ones at the bottom again. The search goes by object, so two links
  // between the same nodes keep separate places.
  const joined = linkDataArray.map((link) => ({
    from: link.from,
    to: link.to,
    ...(isQuestion(link.from) && { fromSide: (['bottom', 'right', 'left'] as const)[waysFrom(link.from).indexOf(link)] ?? 'bottom' }),
    ...(isQuestion(link.to) && { toSide: 'top' as const }),
  }));
  const { boxes } = await arrangeDiagram(blocks, joined, 'DOWN');
  const shapes = blocks.map(({ key }) => {
    const { x = 0, y = 0 } = boxes.get(key) ?? {};
    return `<rect x="${x}" y="${y}" width="180" height="56" /><text x="${x + 20}" y="${y + 30}">${key}</text>`;
  });
  const paths = linkDataArray.map(({ from, to }) => {
    const [one, other] = [boxes.get(from), boxes.get(to)];
    // From the middle of the lower edge down to 20 above the target, across, and into the middle
    // of its top. Boxes at 0, 0 and 200, 100 give M90 56V80H290V100.
    return one && other ? `<path d="M${one.x + 90} ${one.y + 56}V${other.y - 20}H${other.x + 90}V${other.y}" />` : '';
  });
  const layer = document.createElement('div');
  layer.innerHTML = `<svg width="4000" height="4000" fill="none" stroke="#333">${shapes.join('')}${paths.join('')}</svg>`;
  editor.canvas.pages.append(layer);
  await painted();
  const time = performance.now() - start;
  layer.remove();
  return time;
}

/**
 * The timeout lets the frame be drawn before the promise resolves. This constant is set only after
 * the export above, so neither side may run while the module is still loading.
 */
const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
