/*
 * Packs a large project once, then has both sides unpack that same archive in the project's
 * temporary place.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { ProjectFolder } from '#app/files/ProjectFolder.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { createLargeProject, run } from './files/large-project.ts';

const { place, project, tearDown } = await createLargeProject();
const archive = join(place, 'large.wire');
await project.save(archive);

/** Opening the file of a large project, against the system's unzip unpacking it. */
export default {
  limit: 0.55,
  ours: async () => {
    // A new folder for each run, made before the clock starts and closed after it stops.
    const folder = await ProjectFolder.create(place);
    const time = await elapsed(() => folder.open(archive));
    await folder.close();
    return time;
  },
  bare: async () => {
    const folder = join(place, 'bare');
    const time = await elapsed(() => run('unzip', ['-q', archive, '-d', folder]));
    // Removed after timing, since unzip would otherwise meet its earlier files and ask whether to
    // replace them.
    await rm(folder, { recursive: true });
    return time;
  },
  tearDown,
} satisfies Benchmark;
