/*
 * Serves a test's own request listener over HTTP until `close` is called.
 */
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Starts a server for tests, on this machine alone. */
export async function startTestServer(answer: RequestListener) {
  const server = createServer(answer);
  // Port 0 lets the system choose a free one, known only after listening.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      // Otherwise connections that are still in use would keep the server open.
      server.closeAllConnections();
      server.close();
    },
  };
}
