import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Shell } from '../shell/shell.ts';
import { isOwnProgram } from './is-own-program.ts';

/** Lets other programs of the user draw on an open board. Their protocol loads with the first request. */
export function startAgents(shell: Shell, port: number): Server {
  const answer = async (given: Request) => (await import('./endpoint.ts')).answerAgent(shell, given);
  const server = createServer(async (request, response) => {
    if (!(await isOwnProgram(request.socket)))
      return void response.writeHead(403).end('Only programs of the user who has Quazel open draw here.');
    answerLocalRequest(request, response, answer).catch((error) => {
      console.error('[MCP]', error);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  server.once('listening', () => shell.bridge.share('agents', { url: `http://127.0.0.1:${port}/`, problem: '' }));
  server.on('error', ({ code, message }: NodeJS.ErrnoException) => {
    const reason = code === 'EADDRINUSE' ? `Another program uses port ${port}.` : message;
    console.error(`[MCP] Agents cannot draw here. ${reason} QZ_AGENT_PORT names another port.`);
    shell.bridge.share('agents', { url: '', problem: reason });
  });
  // An open board is no reason to stay.
  return server.listen(port, '127.0.0.1').unref();
}

/** Passes a request on in the form of the web, if it comes from this machine. */
export async function answerLocalRequest(
  incoming: IncomingMessage,
  response: ServerResponse,
  work: (request: Request) => Promise<Response>,
): Promise<void> {
  const { headers, method, url = '/' } = incoming;
  if (!isFromThisMachine(headers)) return void response.writeHead(403).end();
  const hasBody = method !== 'GET' && method !== 'HEAD';
  const request = new Request(new URL(url, `http://${headers.host}`), {
    method,
    headers: Object.entries(headers).map(([name, value]): [string, string] => [name, String(value)]),
    ...(hasBody && { body: Readable.toWeb(incoming) as ReadableStream, duplex: 'half' }),
  });
  const answered = await work(request);
  response.writeHead(answered.status, Object.fromEntries(answered.headers));
  if (answered.body) await pipeline(Readable.fromWeb(answered.body as never), response);
  else response.end();
}

/**
 * Any web page can send a request to a port of this machine. It cannot hide its origin, and a name of its own that leads here stands in
 * `Host`.
 */
export const isFromThisMachine = ({ host = '', origin }: { host?: string | undefined; origin?: string | undefined }): boolean =>
  /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host) && (origin === undefined || origin === `http://${host}`);
