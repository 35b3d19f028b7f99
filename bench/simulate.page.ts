/*
 * Times slider moves in a simulated model with its charts, against the same sums written as plain
 * functions and drawn by Chart.js directly. The model is opened once at import, and its drawn
 * canvases give the bare charts their number and sizes. Both sides go through the same list of
 * rates, and the time of each move runs until its paint. The bare charts cover the window, so they
 * are hidden while ours runs.
 */
import { Chart } from 'chart.js';
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_DataSimulator_ID } from '#editor/powerups/simulator/QZ_DataSimulator_ID.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { openEditor, painted } from './support/editor.ts';

const [steps, count] = [200, 12];
const names = Array.from({ length: count }, (_, index) => `s${index}`);
/**
 * Each value also depends on its neighbour, and the last one on the first: s0 takes from s1, and
 * s11 from s0. workOut repeats these rules and starting values by hand, so a change here must be
 * made there too.
 */
const spec = {
  parameters: [{ id: 'rate', value: 0.01, min: 0, max: 0.05 }],
  state: names.map((id, index) => ({ id, init: 100 + index })),
  rules: names.map((id, index) => ({ target: id, expr: `${id} * (1 + rate) - ${names[(index + 1) % count]} * 0.005 + t % 7` })),
  derived: names.map((id) => ({ id: `${id}_half`, expr: `${id} / 2` })),
  time: { steps },
  views: names.map((id) => ({ type: 'line', series: [id, `${id}_half`], span: 1 })),
};
const data = encodeDocument({ spec, settings: {} });
const editor = await openEditor();
await editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_DataSimulator_ID" eid="k" cid="k" x="0" y="0" w="1216" h="700"><settings><property name="simulatorData" type="String">${data}</property></settings></component></children></component>`);
editor.showBox({ x: 0, y: 0, width: 1216, height: 700 });
await editor.whenLoaded(60_000);
const simulator = editor.page?.getComponentByCID('k') as unknown as QZ_DataSimulator_ID;
await painted();
const drawn = [...simulator.ground.querySelectorAll('canvas')];
if (drawn.length !== count) throw new Error(`Only ${drawn.length} charts are drawn`);

// The same sums as plain functions, and as many bare charts of the same size.
const room = Object.assign(document.createElement('div'), { style: 'position: fixed; inset: 0; background: white' });
document.body.append(room);
const bare = drawn.map(({ offsetWidth: width, offsetHeight: height }) => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  room.append(canvas);
  // The start counts as a point of its own, so 200 steps have 201 labels, from 0 to 200.
  const labels = Array.from({ length: steps + 1 }, (_, step) => String(step));
  // Both lines begin with this one empty array. Each move gives them new arrays instead of adding
  // to it, which keeps them apart.
  const line = { data: [] as number[], tension: 0.3, pointRadius: 0, borderWidth: 2 };
  return new Chart(canvas, {
    type: 'line',
    data: {
      labels,
      datasets: [
        { label: 'one', ...line },
        { label: 'half', ...line },
      ],
    },
    options: {
      responsive: false,
      animation: false,
      scales: { x: { ticks: { maxTicksLimit: 10, maxRotation: 0 } }, y: { ticks: { maxTicksLimit: 6 } } },
    },
  });
});

function workOut(rate: number): number[][] {
  let values = names.map((_, index) => 100 + index);
  const series = names.map((): number[] => []);
  for (let step = 0; step <= steps; step++) {
    // Step 0 records the starting values unchanged. After that map reads the old values
    // throughout, as the new array replaces them only when it is complete. At rate 0.012 the first
    // step takes s0 from 100 to 100 * 1.012 - 101 * 0.005 + 0 = 100.695.
    if (step > 0)
      values = values.map((value, index) => value * (1 + rate) - (values[(index + 1) % count] as number) * 0.005 + ((step - 1) % 7));
    for (const [index, value] of values.entries()) series[index]?.push(value);
  }
  return series;
}

/**
 * No rate equals the one before it, not even where a new run goes from 0.026 back to 0.012, so
 * each move changes the sums. All lie within the range of the parameter, 0 to 0.05.
 */
const moves = [0.012, 0.014, 0.016, 0.018, 0.02, 0.022, 0.024, 0.026];

const each = async (move: (rate: number) => void) => {
  let time = 0;
  for (const rate of moves)
    time += await elapsed(async () => {
      move(rate);
      await painted();
    });
  return time;
};

/** One move of a slider in a model of 200 steps and 12 charts until it is drawn, against the same sums and charts without us. */
export default {
  limit: 1.5,
  pairs: 7,
  ours: () => {
    room.hidden = true;
    return each((rate) => simulator.onLiveChange('rate', rate));
  },
  bare: () => {
    room.hidden = false;
    // In the next frame, as we do: a slider tells of one move in each.
    const move = (rate: number) => {
      for (const [index, series] of workOut(rate).entries()) {
        // Series and charts match by position, as the views were made from the same names in the
        // same order.
        const chart = bare[index] as Chart;
        const [whole, half] = chart.data.datasets;
        // Object.assign returns its target, which is truthy, so the second line is filled as well.
        if (whole && half) Object.assign(whole, { data: series }) && Object.assign(half, { data: series.map((value) => value / 2) });
        chart.update('none');
      }
    };
    return each((rate) => void requestAnimationFrame(() => move(rate)));
  },
} satisfies Benchmark;
