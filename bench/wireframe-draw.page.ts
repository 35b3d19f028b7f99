/*
 * Compares two ways to the same kind of painted picture of 200 widgets. One run parses, reads and
 * renders the stored text while the clock runs, the other has its markup ready and only inserts
 * it. Both go through show, which takes a function so that the caller decides what falls inside
 * the measured time.
 */
import { readWireframe } from '#contract/powerups/wireframe.ts';
import { WIDGETS } from '#editor/powerups/wireframe/drawing/registry.ts';
import { render } from '#editor/powerups/wireframe/drawing/screen.ts';
import { loadFont } from '#editor/powerups/wireframe/drawing/words/fonts.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { painted } from './support/editor.ts';

const types = ['button', 'input', 'checkbox', 'text', 'heading', 'list', 'card', 'table', 'barchart', 'image'];
const [count, columns] = [200, 10];
await loadFont('Inter Variable');

let run = 0;
/** Each run draws other words, so nothing is left over from the last one. */
function storedScreen(): string {
  run++;
  const nodes = Array.from({ length: count }, (_, index) => {
    const type = types[index % types.length] as string;
    const { w = 0, h = 0 } = WIDGETS.get(type) ?? {};
    // Index 37 is in column 7 and row 3, so at x 2240 and y 900. Ten columns of 320 and twenty
    // rows of 300 fill the 3200 by 6000 that draw asks for.
    const place = { x: (index % columns) * 320, y: Math.floor(index / columns) * 300, w: Math.min(w, 300), h };
    const words = `No. ${index} of run ${run}`;
    return { id: `n${index}`, type, ...place, props: { text: words, title: words, items: [words, 'Second'], labels: [words] } };
  });
  return JSON.stringify({ version: 1, nodes });
}

const draw = (text: string) => render(readWireframe(JSON.parse(text)), { theme: 'hifi', device: 'none', w: 3200, h: 6000, id: 'bench' });

const place = document.body.appendChild(document.createElement('div'));

async function show(svg: () => string): Promise<number> {
  // The last picture is removed and that is painted before the clock starts.
  place.replaceChildren();
  await painted();
  return elapsed(async () => {
    place.innerHTML = svg();
    await painted();
  });
}

/** A screen of 200 widgets from its stored text to the painted frame, against setting the same picture made ready. */
export default {
  limit: 1.5,
  ours() {
    const text = storedScreen();
    return show(() => draw(text));
  },
  bare() {
    const svg = draw(storedScreen());
    return show(() => svg);
  },
} satisfies Benchmark;
