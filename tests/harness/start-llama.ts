import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { llamaFolder } from '../../scripts/test-tools.mjs';
import { writeTinyModel } from './tiny-model.ts';

interface Token {
  content?: string;
}

interface LlamaContext {
  completion(options: object, onToken: (token: Token) => void): Promise<{ content: string; text: string }>;
  stopCompletion(): void;
  release(): Promise<void>;
}

/** A real llama.cpp with a model that says nothing sensible, behind the interface of chat completions. One answer after the other. */
export async function startLlama() {
  const { LlamaContext } = createRequire(join(llamaFolder, 'package.json'))('@fugood/node-llama-linux-x64') as {
    LlamaContext: new (options: object, onProgress: () => void) => LlamaContext;
  };
  const folder = await mkdtemp(join(tmpdir(), 'quazel-model-'));
  const model = join(folder, 'tiny.gguf');
  await writeFile(model, writeTinyModel());
  let asked = 0;
  let dropped = 0;

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { messages, response_format, temperature } = JSON.parse(await text(request));
    // One in which an answer was broken off may stay busy.
    const context = new LlamaContext({ model, n_ctx: 8192, n_gpu_layers: 0, n_threads: 1, use_mlock: false }, () => {});
    response.on('close', () => {
      if (response.writableEnded) return;
      dropped++;
      context.stopCompletion();
    });
    const send = (delta: object, finish_reason: string | null) =>
      response.write(`data: ${JSON.stringify({ id: 'a', model: 'tiny', choices: [{ index: 0, delta, finish_reason }] })}\n\n`);
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    const options = { messages, response_format, temperature, seed: 7, n_predict: 2048, jinja: true, penalty_repeat: 1.1 };
    try {
      const { content, text } = await context.completion(options, () => {});
      send({ content: content || text }, null);
      send({}, 'stop');
      response.end('data: [DONE]\n\n');
    } finally {
      await context.release();
    }
  }

  let last = Promise.resolve();
  const server = createServer((request, response) => {
    if (request.url === '/v1/models') return void response.end('{"data":[{"id":"tiny"}]}');
    asked++;
    last = last.then(() => answer(request, response)).catch(() => void response.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    get asked() {
      return asked;
    },
    /** Answers that nobody waited for to the end. */
    get dropped() {
      return dropped;
    },
    async close() {
      server.closeAllConnections();
      server.close();
      await last;
      await rm(folder, { recursive: true });
    },
  };
}
