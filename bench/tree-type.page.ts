/*
 * Draws a tree diagram in the editor, copies its finished markup into a bare layer over the
 * window, and types the same 25 characters into a field on either side. A run's time is the sum
 * over the characters, each from the change of the field to the paint after it. The two sides take
 * turns in being seen, through the `hidden` state of the bare layer.
 */
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_TreeDiagram_ID } from '#editor/powerups/tree-diagram/QZ_TreeDiagram_ID.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';

const node = (id: string, children: object[] = []): object => ({ id, name: `Somebody ${id}`, role: 'Engineer', children });
/**
 * With the root, 13 teams of one lead and 22 members make 1 + 13 * 23 = 300 nodes.
 */
const teams = Array.from({ length: 13 }, (_, team) =>
  node(
    `t${team}`,
    Array.from({ length: 22 }, (_, index) => node(`${team}-${index}`)),
  ),
);
const settings = `<property name="treeData" type="String">${encodeDocument({ treeData: { nodeData: { ...node('root', teams), root: true }, theme: 'default' } })}</property>
  <property name="designType" type="String">orgchart</property>`;
const editor = await openEditor();
await editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_TreeDiagram_ID" eid="k" cid="k" x="0" y="0" w="2800" h="1200"><settings>${settings}</settings></component></children></component>`);
editor.showBox({ x: 0, y: 0, width: 1216, height: 600 });
await editor.whenLoaded(60_000);
const diagram = editor.page?.getComponentByCID('k') as unknown as QZ_TreeDiagram_ID;
diagram.openEditor();
// The copy below takes its markup from the ground, so the diagram has to be drawn by now.
await painted();

// The same boxes with the same styles, and a field among them.
const bare = Object.assign(document.createElement('div'), {
  style: 'position: fixed; inset: 0',
  innerHTML: diagram.ground.innerHTML,
  hidden: true,
});
document.body.append(bare);
const bareNodes = [...bare.querySelectorAll<HTMLElement>('.tree-node')];
const bareField = Object.assign(document.createElement('textarea'), { className: 'powerup-writing', rows: 1 });
bareNodes[1]?.querySelector('h3')?.replaceWith(bareField);

/** Letter by letter, until each is painted. */
async function type(field: HTMLTextAreaElement, place?: () => void): Promise<number> {
  // Clears what an earlier run or the present name has left in the field.
  field.value = '';
  let time = 0;
  for (const letter of 'Somebody with a long name') {
    time += await elapsed(async () => {
      field.value += letter;
      // Setting the value from a script raises no event, so the one that a key press would bring
      // is sent by hand.
      field.dispatchEvent(new InputEvent('input', { bubbles: true, data: letter }));
      place?.();
      await painted();
    });
  }
  return time;
}

/** Writing a name in a tree of 300 nodes, each letter until the tree stands again, against a bare field among as many placed boxes. */
export default {
  limit: 2,
  pairs: 5,
  ours: async () => {
    // The bare layer covers the whole window, so it has to go before the diagram is measured.
    bare.hidden = true;
    diagram.startInlineRename('t0');
    await painted();
    return type(diagram.ground.querySelector('textarea') as HTMLTextAreaElement);
  },
  bare: async () => {
    bare.hidden = false;
    await painted();
    return type(bareField, () => {
      // All heights are read before the first box is moved: reading and writing by turns would
      // force a new layout for box after box.
      const heights = bareNodes.map((box) => box.offsetHeight);
      // The remainder varies the places: box 15 goes down by twice its own height.
      for (const [index, box] of bareNodes.entries()) box.style.top = `${(heights[index] ?? 0) * (index % 13)}px`;
    });
  },
} satisfies Benchmark;
