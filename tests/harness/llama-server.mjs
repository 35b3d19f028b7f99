// A process of its own for llama.cpp, which writes much to the console: node llama-server.mjs FOLDER MODEL
import { once } from 'node:events';
import { createServer } from 'node:http';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';

const [folder = '', model = ''] = process.argv.slice(2);
const { LlamaContext } = createRequire(join(folder, 'package.json'))('@fugood/node-llama-linux-x64');
/** @param {object} news */
const tell = (news) => process.send?.(news);

let isNextHeld = false;

/** @param {import('node:http').IncomingMessage} request @param {import('node:http').ServerResponse} response */
async function answer(request, response) {
  const isHeld = isNextHeld;
  isNextHeld = false;
  const closed = once(response, 'close');
  const { messages, response_format, temperature } = JSON.parse(await text(request));
  // One in which an answer was broken off may stay busy.
  const context = new LlamaContext({ model, n_ctx: 8192, n_gpu_layers: 0, n_threads: 1, use_mlock: false }, () => {});
  response.on('close', () => {
    if (response.writableEnded) return;
    tell({ dropped: 1 });
    context.stopCompletion();
  });
  /** @param {object} delta @param {string | null} finish_reason */
  const send = (delta, finish_reason) =>
    response.write(`data: ${JSON.stringify({ id: 'a', model: 'tiny', choices: [{ index: 0, delta, finish_reason }] })}\n\n`);
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  const options = { messages, response_format, temperature, seed: 7, n_predict: 2048, jinja: true, penalty_repeat: 1.1 };
  try {
    const { content, text } = await context.completion(options, () => {});
    if (isHeld) return void (await closed);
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
  if (request.url === '/v1/hold') {
    isNextHeld = true;
    return void response.end();
  }
  tell({ asked: 1 });
  last = last.then(() => answer(request, response)).catch(() => void response.destroy());
});
server.listen(0, '127.0.0.1', () => tell({ port: Object(server.address()).port }));
process.once('disconnect', () => process.exit());
