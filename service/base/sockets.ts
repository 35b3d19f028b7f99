import type { Socket as Line } from 'node:net';
import type { Server } from 'socket.io';
import { largestBody } from './requests.ts';

/** Until a connection is admitted it may send as little as a request without a proof. */
export function limitStrangers(server: Server): void {
  const admitted = new WeakSet<Line>();
  server.on('connection', ({ request }) => admitted.add(request.socket));
  server.engine.on('connection', ({ request: { socket } }: { request: { socket: Line } }) => {
    socket.on('data', () => admitted.has(socket) || socket.bytesRead <= largestBody.nobody || socket.destroy());
  });
}
