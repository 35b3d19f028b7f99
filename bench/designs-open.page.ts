import { encodeDocument } from '#contract/powerups/document.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { openEditor } from './support/editor.ts';
import { fromEmpty } from './support/opening.ts';

const photo = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"><rect width="90" height="60" fill="teal"/></svg>')}`;
const kinds = [
  { type: 'text', size: 40, weight: 700 },
  { type: 'shape', fill: '#1c7ce2', radius: 12 },
  { type: 'text', size: 24, font: 'Lato' },
  { type: 'image', src: photo },
  { type: 'shape', shape: 'ellipse', fill: { stops: ['#f97316', '#8b5cf6'] } },
  { type: 'line', cap2: 'arrow' },
];
const count = amount(50, 3);
let opened = 0;

/** The words are new each time, as on a board that nobody has opened yet. */
function storedBoard(): string {
  opened++;
  const design = (_: unknown, index: number) => {
    const els = Array.from({ length: 30 }, (_, at) => ({
      id: `e${at}`,
      x: (at % 5) * 210 + 20,
      y: Math.floor(at / 5) * 170 + 20,
      w: 190,
      h: 140,
      text: `Words ${opened}.${index}.${at}`,
      ...kinds[at % kinds.length],
    }));
    const designData = encodeDocument({ pages: [{ id: 'page', w: 1080, h: 1080, bg: '#f8fafc', els }] });
    return `<component type="QZ_Design_ID" eid="d${index}" cid="d${index}" x="${(index % 10) * 90}" y="${Math.floor(index / 10) * 120}" w="80" h="108"><settings>
      <property name="designData" type="String">${designData}</property></settings></component>`;
  };
  return `<component type="Page" w="0" h="0"><settings></settings><children>${Array.from({ length: count }, design).join('')}</children></component>`;
}

const editor = await openEditor();
await editor.show(storedBoard());
await editor.whenLoaded(60_000);
await new Promise(requestAnimationFrame);
const drawn = [...editor.canvas.pages.querySelectorAll('.design-page')];
if (drawn.length !== count || drawn.some((page) => page.querySelectorAll('[data-id]').length !== 30))
  throw new Error('The designs are not drawn');
const markup = editor.canvas.pages.innerHTML;

const context = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;

/** The browser breaks no lines in a drawing: whoever draws a stored design has to read it, and to measure its words. */
function readBare(text: string): void {
  for (const [, data = ''] of text.matchAll(/"String">([^<]+)/g))
    for (const { type, text, size, weight = 400, font = 'Inter' } of JSON.parse(decodeURIComponent(data)).pages[0].els) {
      if (type !== 'text') continue;
      context.font = `${weight} ${size}px ${font}`;
      context.measureText(text);
    }
}

/** Opening a board with 50 designs of 30 elements, from their stored texts to the painted frame, against reading them barely and inserting the finished markup. */
export default {
  limit: 2,
  pairs: 15,
  ours() {
    const text = storedBoard();
    return fromEmpty(editor, () => editor.show(text))();
  },
  bare() {
    const text = storedBoard();
    return fromEmpty(editor, () => {
      readBare(text);
      editor.canvas.pages.innerHTML = markup;
    })();
  },
} satisfies Benchmark;
