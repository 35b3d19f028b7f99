/*
 * Answers each request as JSON by one path. With any token but the expected one the given refusal
 * goes out, and the test's own answer function is not called.
 */
import { text } from 'node:stream/consumers';
import { startTestServer } from '../startTestServer.ts';

interface Asked {
  readonly path: string;
  readonly query: URLSearchParams;
  readonly body: Record<string, unknown>;
}

/** Starts a test server with the interface of an app. Without an answer a path is unknown there. */
export async function startTestApp(
  token: string,
  refusal: { status: number; answer: object },
  answer: (asked: Asked) => object | undefined,
) {
  return startTestServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://localhost');
    // The body is read even for a call that is then refused. An empty one, as of a GET, counts as
    // {}.
    const body = JSON.parse((await text(request)) || '{}');
    const isRefused = request.headers.authorization !== `Bearer ${token}`;
    const found = isRefused ? refusal.answer : answer({ path: url.pathname.slice(1), query: url.searchParams, body });
    // With the right token, an answer of { id: 1 } gives 200, and undefined gives 404 with {} as
    // its body.
    const status = isRefused ? refusal.status : found ? 200 : 404;
    response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(found ?? {}));
  });
}
