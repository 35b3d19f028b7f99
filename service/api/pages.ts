import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { FastifyInstance, FastifyReply } from 'fastify';

const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.woff2': 'font/woff2' };

/** Pages for the user's own browser, from the folder of the built pages. */
export function addPages(server: FastifyInstance, folder: string): void {
  const send = async (reply: FastifyReply, file: string) => {
    const content = await readFile(join(folder, file)).catch(() => undefined);
    if (!content) return reply.code(404).type('text/plain').send('There is no such page.');
    reply.header(
      'Content-Security-Policy',
      "default-src 'self'; img-src 'self' data:; font-src 'self' data:; style-src 'self' 'unsafe-inline'; frame-ancestors 'none'",
    );
    // The address of a page can hold the key of a mailed link.
    reply.header('Referrer-Policy', 'no-referrer');
    return reply.type(`${types[extname(file)] ?? 'application/octet-stream'}; charset=utf-8`).send(content);
  };
  server.get('/signup', (_request, reply) => send(reply, 'signup.html'));
  server.get('/password', (_request, reply) => send(reply, 'password.html'));
  server.get<{ Params: { name: string } }>('/assets/:name', ({ params }, reply) =>
    send(reply, /^[\w-][\w.-]*$/.test(params.name) ? `assets/${params.name}` : ''),
  );
}
