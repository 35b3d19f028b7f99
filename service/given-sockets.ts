import { createServer, type ListenOptions } from 'node:net';

/** The socket on which the service listens, in place of a port. */
export type GivenSocket = ListenOptions;

/**
 * The sockets of whoever started the service, who keeps them while it starts anew; undefined when it is to take a port itself.
 * From now on the system lets everybody wait who asks there.
 */
export async function takeGivenSockets(): Promise<GivenSocket[] | undefined> {
  const { QZ_SERVICE_SOCKETS, QZ_SERVICE_QUEUE } = process.env;
  // On Windows they come by messages, and are open already.
  if (QZ_SERVICE_SOCKETS === 'sent') return receive();
  if (!QZ_SERVICE_SOCKETS) return undefined;
  // Others hold them too, so closing them here leaves the queue open.
  for (const queue of readDescriptors(QZ_SERVICE_QUEUE)) createServer().listen(queue).close();
  return readDescriptors(QZ_SERVICE_SOCKETS);
}

/** Each message says how many there are. */
function receive(): Promise<GivenSocket[]> {
  const sockets: GivenSocket[] = [];
  return new Promise((resolve) => {
    process.on('message', (count, handle) => {
      if (sockets.push({ handle } as GivenSocket) < Number(count)) return;
      process.disconnect();
      resolve(sockets);
    });
  });
}

const readDescriptors = (text = '') => text.split(' ').map((fd): GivenSocket => ({ fd: Number(fd) }) as GivenSocket);
