/*
 * Does the heavy work for one request away from the page: compiles the spec, sweeps a parameter
 * for a sensitivity view or repeats the run for other views, and posts the result under the
 * request's id.
 */
import { compileSpec, replicates, sweep } from '#contract/powerups/simulator/runs.ts';
import type { WantedRuns } from './many-runs.ts';

addEventListener('message', ({ data }: MessageEvent<WantedRuns & { readonly id: number }>) => {
  const { id, spec, view, overrides } = data;
  const compiled = compileSpec(spec);
  const metric = view.metric ?? '';
  const many =
    view.type === 'sensitivity'
      ? { sweep: sweep(spec, compiled, view.parameter ?? '', metric, view.samples, overrides) }
      : { values: replicates(spec, compiled, metric, view.runs, overrides).values };
  postMessage({ id, many });
});
