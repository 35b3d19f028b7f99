/*
 * Measures how long the editor takes to open a page of wireframes, from stored text to drawn
 * widgets, against setting the innerHTML that an earlier opening left behind. That first opening
 * has to finish before the markup is read, and its count check vouches that the markup is
 * complete. Both runs are wrapped by fromEmpty on the same editor.
 */
import { encodeDocument } from '#contract/powerups/document.ts';
import { WIDGETS } from '#editor/powerups/wireframe/drawing/registry.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const types = ['button', 'input', 'checkbox', 'text', 'heading', 'list', 'toggle', 'image', 'chip', 'search'];
const count = amount(50, 2);
let opened = 0;

/** Fifty screens of forty widgets. The words are new each time, as on a board that nobody has opened yet. */
function storedPage(): string {
  opened++;
  const frames = Array.from({ length: count }, (_, frame) => {
    const nodes = Array.from({ length: 40 }, (_, index) => {
      const type = types[index % types.length] as string;
      const words = `No. ${frame}.${index} of ${opened}`;
      // Two columns and twenty rows: index 39 stands at x 190, y 19 * 60 = 1140. The height stops
      // at 56, so a widget stays within its row of 60.
      const place = { x: (index % 2) * 190, y: Math.floor(index / 2) * 60, w: 180, h: Math.min(56, WIDGETS.get(type)?.h ?? 40) };
      return { id: `n${index}`, type, ...place, props: { text: words, label: words, items: [words, 'Second'] } };
    });
    const data = encodeDocument({ version: 1, nodes, device: 'phone' });
    // Ten frames to a row, with 30 between them and 68 between rows: frame 12 stands at x 840, y
    // 1400.
    const place = `x="${(frame % 10) * 420}" y="${Math.floor(frame / 10) * 1400}" w="390" h="1332"`;
    return `<component type="QZ_Wireframe_ID" eid="w${frame}" cid="w${frame}" ${place}><settings>
      <property name="wireframeData" type="String">${data}</property></settings></component>`;
  });
  return `<component type="Page" w="0" h="0"><settings></settings><children>${frames.join('')}</children></component>`;
}

const editor = await openEditor();
editor.SCALE = 0.1;

async function open(text: string): Promise<void> {
  await editor.show(text);
  await editor.whenLoaded(60_000);
  // A page drawn in part would seem quick, so a count other than 50 * 40 = 2,000 fails the run.
  const shown = editor.canvas.pages.querySelectorAll('.wf-node').length;
  if (shown !== count * 40) throw new Error(`Only ${shown} widgets are drawn`);
}

await open(storedPage());
const markup = editor.canvas.pages.innerHTML;

/** Opening a page of 50 wireframes with 40 widgets each until all are drawn, against the bare browser inserting the finished markup. */
export default {
  limit: 2,
  ours() {
    // The text is made before the wrapped run is called.
    const text = storedPage();
    return fromEmpty(editor, () => open(text))();
  },
  bare: fromEmpty(editor, () => {
    editor.canvas.pages.innerHTML = markup;
  }),
} satisfies Benchmark;
