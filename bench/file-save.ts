import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type Benchmark, elapsed } from './benchmark.ts';
import { createLargeProject, run } from './files/large-project.ts';

const { place, project, tearDown } = await createLargeProject();
const archive = join(place, 'bare.zip');

/** Saving a large project into its file, against the system's zip packing the same folder. */
export default {
  limit: 0.32,
  ours: () => elapsed(() => project.save(join(place, 'ours.wire'))),
  bare: async () => {
    await rm(archive, { force: true });
    return elapsed(() => run('zip', ['-qr', archive, 'plan'], { cwd: join(project.path, 'plan') }));
  },
  tearDown,
} satisfies Benchmark;
