import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { llamaFolder } from '../../scripts/test-tools.mjs';
import { writeTinyModel } from './tiny-model.ts';

/** A real llama.cpp with a model that says nothing sensible, behind the interface of chat completions. One answer after the other. */
export async function startLlama() {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-model-'));
  const model = join(folder, 'tiny.gguf');
  await writeFile(model, writeTinyModel());
  const server = fork(join(import.meta.dirname, 'llama-server.mjs'), [llamaFolder, model], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  });
  const [{ port }] = (await once(server, 'message')) as [{ port: number }];
  const counts = { asked: 0, dropped: 0 };
  server.on('message', (news: Partial<typeof counts>) => {
    counts.asked += news.asked ?? 0;
    counts.dropped += news.dropped ?? 0;
  });
  return {
    url: `http://127.0.0.1:${port}/v1`,
    /** How many answers it was asked for, and those that nobody waited for to the end. */
    counts,
    /** Has it think about the next answer until nobody waits for that any more. */
    holdNext: () => fetch(`http://127.0.0.1:${port}/v1/hold`),
    async close() {
      const ended = once(server, 'exit');
      server.kill();
      await ended;
      await rm(folder, { recursive: true });
    },
  };
}
