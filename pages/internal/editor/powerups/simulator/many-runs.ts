/*
 * Hands heavy runs to one shared worker and gives each request a promise. A rising id goes out
 * with the request and comes back with the answer, which settles the promise kept in waiting under
 * that id. An error drops the worker, so the next request opens a new one.
 */
import type { SimulationModel, SimulationView } from '#contract/powerups/simulator/model.ts';
import type { Overrides } from '#contract/powerups/simulator/runs.ts';
import type { Many } from './charts.ts';

export interface WantedRuns {
  readonly spec: SimulationModel;
  readonly view: SimulationView;
  readonly overrides: Overrides;
}

let worker: Worker | undefined;
let last = 0;
const waiting = new Map<number, (many: Many) => void>();

/** Makes hundreds of runs, which would hold up the board, in a worker. One does them for all simulators of the window. */
export function runMany(wanted: WantedRuns): Promise<Many> {
  worker ??= open();
  const id = ++last;
  worker.postMessage({ ...wanted, id });
  return new Promise((resolve) => waiting.set(id, resolve));
}

function open(): Worker {
  const opened = new Worker(new URL('./many-runs-worker.ts', import.meta.url), { type: 'module' });
  opened.addEventListener('message', ({ data: { id, many } }: MessageEvent<{ id: number; many: Many }>) => {
    waiting.get(id)?.(many);
    waiting.delete(id);
  });
  opened.addEventListener('error', (event) => {
    event.preventDefault();
    console.warn('Runs of a simulation have failed:', event.message);
    opened.terminate();
    worker = undefined;
    // Those still waiting get an empty result instead of a rejection, so no promise stays open.
    for (const resolve of waiting.values()) resolve({});
    waiting.clear();
  });
  return opened;
}
