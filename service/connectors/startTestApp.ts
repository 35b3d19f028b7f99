import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

interface Asked {
  readonly path: string;
  readonly query: URLSearchParams;
  readonly body: Record<string, unknown>;
}

/** For tests: the interface of an app on this machine. Without an answer a path is unknown there. */
export async function startTestApp(
  token: string,
  refusal: { status: number; answer: object },
  answer: (asked: Asked) => object | undefined,
) {
  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://localhost');
    const body = JSON.parse((await text(request)) || '{}');
    const isRefused = request.headers.authorization !== `Bearer ${token}`;
    const found = isRefused ? refusal.answer : answer({ path: url.pathname.slice(1), query: url.searchParams, body });
    const status = isRefused ? refusal.status : found ? 200 : 404;
    response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(found ?? {}));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, close: () => void server.close() };
}
