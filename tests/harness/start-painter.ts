import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import sharp from 'sharp';

let started: Promise<string> | undefined;

/** A server that draws green pictures; one that was changed has nothing around its middle. Answers its address, the same for all tests. */
export function startPainter(): Promise<string> {
  started ??= start();
  return started;
}

async function start(): Promise<string> {
  const green = sharp({ create: { width: 300, height: 200, channels: 3, background: '#2f6b4f' } });
  const [drawn, cut] = await Promise.all([
    green.png().toBuffer(),
    green.clone().resize(100, 100).extend({ left: 100, right: 100, top: 50, bottom: 50, background: '#0000' }).png().toBuffer(),
  ]);
  const server = createServer((request, response) => {
    const body = request.url?.endsWith('/models')
      ? { data: [{ id: 'brush' }] }
      : { created: 1, data: [{ b64_json: (request.url?.endsWith('/edits') ? cut : drawn).toString('base64') }] };
    response.setHeader('content-type', 'application/json').end(JSON.stringify(body));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
}
