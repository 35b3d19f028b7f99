/*
 * Times how long the editor takes to open one stored design and sets that against putting its
 * finished markup into the page. The module first opens a design once, checks that it was drawn
 * and keeps its HTML, which becomes the bare side. Each run of ours then composes a fresh stored
 * text, so the counter in it must go on rising from run to run.
 */
import { encodeDocument } from '#contract/powerups/document.ts';
import type { Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const photo = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"><rect width="90" height="60" fill="teal"/></svg>')}`;
const words = 'Plan the **week** on Monday, and write down what ==counts== before anything else begins';
/**
 * The values fall by 14 from bar to bar: 60, 46, 32 and 18.
 */
const data = ['Home', 'Office', 'Train', 'Café'].map((label, index) => ({ label, value: 60 - index * 14 }));

const kinds = [
  { type: 'text', text: words, size: 13 },
  { type: 'shape', shape: 'rounded', fill: { stops: ['#f97316', '#8b5cf6'] }, shadow: { y: 4, blur: 12 } },
  { type: 'icon', icon: 'rocket' },
  { type: 'shape', fill: '#1c7ce2', radius: 12 },
  { type: 'text', text: words, size: 11, list: 'bullet', align: 'center' },
  { type: 'line', cap2: 'arrow', style: 'curve' },
  { type: 'shape', shape: 'star', fill: '#eab308', stroke: '#111111' },
  { type: 'image', src: photo, mask: 'hexagon' },
  { type: 'chart', kind: 'column', data, size: 8 },
  { type: 'shape', shape: 'heart', fill: '#e11d48' },
];
let opened = 0;

/** The words are new each time, as in a design that nobody has opened yet. */
function storedDesign(): string {
  opened++;
  const els = Array.from({ length: 300 }, (_, index) => {
    // Kinds without words get an empty text here, so that the last line can append the number to
    // every element alike. With ten kinds, 300 elements hold thirty of each.
    const { text, ...kind } = { text: '', ...kinds[index % kinds.length] };
    // Twenty columns and fifteen rows stay within the page of 1920 by 1080: the last element
    // starts at 1815, 990 and ends at 1900, 1050.
    const place = { x: (index % 20) * 95 + 10, y: Math.floor(index / 20) * 70 + 10, w: 85, h: 60 };
    return { id: `e${index}`, ...place, ...kind, text: `${text} ${opened}.${index}` };
  });
  const designData = encodeDocument({ pages: [{ w: 1920, h: 1080, bg: '#f8fafc', els }] });
  return `<component type="Page" w="0" h="0"><settings></settings><children>
    <component type="QZ_Design_ID" eid="d" cid="d" x="0" y="0" w="960" h="568"><settings>
      <property name="designData" type="String">${designData}</property></settings></component></children></component>`;
}

const editor = await openEditor();
await editor.show(storedDesign());
await editor.whenLoaded(60_000);
await new Promise(requestAnimationFrame);
const [drawn] = editor.canvas.pages.querySelectorAll('.design-page');
// An incomplete drawing would make the bare side too cheap, so anything but 300 elements stops the
// benchmark before it measures.
if (drawn?.querySelectorAll('[data-id]').length !== 300) throw new Error('The design is not drawn');
const markup = drawn.outerHTML;

/** Opening a design of 300 elements from its stored text to the painted frame, against its finished markup in a bare page. */
export default {
  limit: 2,
  pairs: 31,
  ours() {
    // Composed before the opening is handed over, since encoding the design is no part of showing
    // it.
    const text = storedDesign();
    return fromEmpty(editor, () => editor.show(text))();
  },
  bare: fromEmpty(editor, () => {
    // Half of 1920 by 1080, the width at which the stored component shows its page.
    editor.canvas.pages.innerHTML = `<div style="width: 960px; height: 540px">${markup}</div>`;
  }),
} satisfies Benchmark;
