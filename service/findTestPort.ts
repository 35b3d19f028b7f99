import { once } from 'node:events';
import { createServer } from 'node:net';

/**
 * Finds a port for a test that starts a server later, or returns to it. The system gives none of these to a client that connects, so it
 * stays free.
 */
export async function findTestPort(): Promise<number> {
  for (;;) {
    const port = 20_000 + Math.floor(Math.random() * 12_000);
    const server = createServer().listen(port, '127.0.0.1');
    const isFree = await once(server, 'listening').then(
      () => true,
      () => false,
    );
    if (!isFree) continue;
    server.close();
    await once(server, 'close');
    return port;
  }
}
