import { Agent, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';

const agent = new Agent({ keepAlive: true, maxSockets: 64 });

/**
 * Passes a request on to the server that a developer's pages come from, each module as it is written. A page is given to `finish`,
 * everything else goes straight through.
 */
export async function passOn(
  sources: string,
  { url = '/', headers }: IncomingMessage,
  response: ServerResponse,
  finish: (page: string) => void,
): Promise<void> {
  // What packs an answer here has it unpacked a moment later, on the same machine.
  // The browser would keep what "not modified" says of an answer in place of what is said below, and show old modules after further starts.
  const { cookie: _secret, 'accept-encoding': _packings, 'if-none-match': _known, ...asked } = headers;
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    request(new URL(url, sources), { agent, headers: { ...asked, host: new URL(sources).host } }, resolve)
      .once('error', reject)
      .end();
  });
  if (answer.headers['content-type']?.startsWith('text/html')) return finish((await answer.toArray()).join(''));
  // A module that has changed gets another address, until the server starts anew. By then this application has another cookie.
  const isKept = answer.statusCode === 200 && answer.headers['cache-control'] === 'no-cache';
  const kept = isKept ? { 'cache-control': 'max-age=86400, immutable', vary: 'cookie' } : {};
  response.writeHead(answer.statusCode ?? 500, { ...answer.headers, ...kept });
  await pipeline(answer, response);
}
