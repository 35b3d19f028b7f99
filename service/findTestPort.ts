import { once } from 'node:events';
import { createServer } from 'node:net';

/** Files that are tested at once look in different thousands: a port that was found is free until its server starts. */
const first = 20_000 + ((Number(process.env.VITEST_POOL_ID) || 0) % 12) * 1000;
let next = Math.floor(Math.random() * 1000);

/**
 * Finds a port for a test that starts a server later, or returns to it. The system gives none of these to a client that connects, so it
 * stays free.
 */
export async function findTestPort(): Promise<number> {
  for (;;) {
    const port = first + (next++ % 1000);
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
