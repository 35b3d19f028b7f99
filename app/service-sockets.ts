import type { ChildProcess } from 'node:child_process';
import net from 'node:net';
import type { Stream } from 'node:stream';

/** A bound socket that accepts nothing by itself; Node's own clusters share such ones. */
type Handle = Stream & { getsockname(into: { port?: number }): number; close(): void };
type Bind = (address: string, port: number, family: 4 | 6, descriptor: -1, flags: 0) => Handle | number;
const bind = (net as unknown as { _createServerHandle: Bind })._createServerHandle;

export interface ServiceSockets {
  port: number;
  handles: Handle[];
}

/** Windows gives a child process no further descriptors, but sockets by messages. */
const areSent = process.platform === 'win32';

/** How the service gets the sockets when it starts: twice, as it first opens their queue and closes it again. */
export function channelsFor({ handles }: ServiceSockets): { stdio: (Handle | 'ipc')[]; env: NodeJS.ProcessEnv } {
  if (areSent) return { stdio: ['ipc'], env: { QZ_SERVICE_SOCKETS: 'sent' } };
  const descriptors = [...handles, ...handles].map((_, index) => index + 3);
  const [own, queue] = [descriptors.slice(0, handles.length), descriptors.slice(handles.length)];
  return { stdio: [...handles, ...handles], env: { QZ_SERVICE_SOCKETS: own.join(' '), QZ_SERVICE_QUEUE: queue.join(' ') } };
}

/** Sends the service the sockets that were opened for it. Their queue opens there as soon as one is sent. */
export function sendSockets(service: ChildProcess, { handles }: ServiceSockets): void {
  // The service may have ended already.
  if (areSent) for (const handle of handles) service.send(handles.length, handle as unknown as net.Server, () => {});
}

/**
 * A port of this machine at both addresses of `localhost`, for as long as the application runs. While the service starts anew nobody else
 * can listen there and be sent the credentials, and what is asked meanwhile waits. Undefined when somebody has the port.
 */
export function takeSockets(wanted: number): ServiceSockets | undefined {
  const first = bind('127.0.0.1', wanted, 4, -1, 0);
  const port = portOf(first);
  if (typeof first === 'number' || !port) return undefined;
  const second = bind('::1', port, 6, -1, 0);
  // A machine without the second address lends it to nobody.
  if (typeof second === 'number') return { port, handles: [first] };
  if (portOf(second)) return { port, handles: [first, second] };
  first.close();
  second.close();
  return undefined;
}

/** Closes each connection at once, so that nobody waits for an answer. The port stays taken. */
export function refuseAll({ handles }: ServiceSockets): void {
  for (const handle of handles)
    net
      .createServer((socket) => socket.destroy())
      .listen(handle)
      .unref();
}

/** Undefined for a socket that could not be bound. */
function portOf(handle: Handle | number): number | undefined {
  const name: { port?: number } = {};
  return typeof handle !== 'number' && handle.getsockname(name) === 0 ? name.port : undefined;
}
