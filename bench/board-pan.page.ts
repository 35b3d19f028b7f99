import { openTestBoard, storedNote } from '#mindcove/testing/openTestBoard.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { slowFrames } from './support/dragging.ts';

const places = Array.from({ length: amount(2000, 100) }, (_, index) => ({ x: (index % 50) * 200, y: Math.floor(index / 50) * 200 }));
const notes = places.map(({ x, y }, index) => storedNote(`Idea-${index}`, x, y));
const { editor } = await openTestBoard(notes.join(''), '<grid type="mesh" meshType="dotted" size="50" lineColor="#cccccc"></grid>');
await editor.use('gridController');

const [start, startScale] = [{ x: 4000, y: 3000 }, 0.6];
/** Ten frames of panning and ten of zooming, in turns: out twice, then in. */
const wheelAt = (step: number) => (Math.floor(step / 10) % 2 === 0 ? 0 : step < 40 ? 2 : -2);

/**
 * The slowest frames while panning and zooming over 2,000 sticky notes, against as many bare elements. These look like notes on a board:
 * rounded, their text cut off at the edge, on dots. To paint that takes as long as all else, at each step of a zoom. The slowest are the last
 * steps of the way out, which bring the most notes.
 */
export default { limit: 1.6, ours, bare, pairs: 11 } satisfies Benchmark;

function ours(): Promise<number> {
  const { holder } = editor.canvas;
  editor.zoomTo(startScale);
  editor.centerOn(start);
  const middle = { clientX: innerWidth / 2, clientY: innerHeight / 2, bubbles: true, cancelable: true };
  return slowFrames((step) => {
    if (wheelAt(step)) holder.dispatchEvent(new WheelEvent('wheel', { ...middle, ctrlKey: true, deltaY: wheelAt(step) }));
    else holder.scrollBy({ left: 40, top: 20, behavior: 'instant' });
  });
}

async function bare(): Promise<number> {
  const holder = Object.assign(document.createElement('div'), {
    style: 'position: fixed; inset: 0; z-index: 99; overflow: hidden; background: #fff',
  });
  const dots = 'width: 10000px; height: 8000px; background: radial-gradient(#ccc 2px, transparent 3px) 0 0 / 50px 50px';
  const layer = holder.appendChild(Object.assign(document.createElement('div'), { style: `transform-origin: 0 0; ${dots}` }));
  const look =
    'position: absolute; box-sizing: border-box; width: 180px; height: 180px; padding: 16px; font-size: 18px; background: #fff8c4; box-shadow: 0 1px 3px #0003; border-radius: 2px; overflow: hidden';
  for (const [index, { x, y }] of places.entries()) {
    layer.append(
      Object.assign(document.createElement('div'), { textContent: `Idea-${index}`, style: `${look}; left: ${x}px; top: ${y}px` }),
    );
  }
  let [{ x, y }, scale] = [start, startScale];
  const show = () => {
    layer.style.transform = `translate(${innerWidth / 2 - x * scale}px, ${innerHeight / 2 - y * scale}px) scale(${scale})`;
  };
  show();
  document.body.append(holder);
  const time = await slowFrames((step) => {
    if (wheelAt(step)) scale -= wheelAt(step) / 100;
    else [x, y] = [x + 40 / scale, y + 20 / scale];
    show();
  });
  holder.remove();
  return time;
}
