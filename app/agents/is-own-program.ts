import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/**
 * Whether the program at the other end of a connection within this machine is one of this user, or of its administrator: other users reach
 * the same ports. Only Linux tells whose a connection is; elsewhere every program of the machine counts.
 */
export async function isOwnProgram({ remoteAddress, remotePort, localAddress, localPort }: Socket): Promise<boolean> {
  const own = process.getuid?.();
  if (process.platform !== 'linux' || own === undefined) return true;
  // It has gone before anybody could look whose it was.
  if (remoteAddress === undefined) return false;
  // A client may also speak the older protocol through a socket of the newer one.
  const tables = await Promise.all(['tcp', 'tcp6'].map((name) => readFile(`/proc/net/${name}`, 'utf8').catch(() => '')));
  const table = tables.join('');
  const owner = ownerOf(table, placeOf(remoteAddress, remotePort), placeOf(localAddress, localPort));
  return table === '' || owner === own || owner === 0;
}

/** Who has the connection from the first place to the second. One that its program has left behind stands there as the administrator's. */
export function ownerOf(table: string, from: string, to: string): number | undefined {
  for (const line of table.split('\n')) {
    const [, local = '', remote = '', , , , , owner, , inode] = line.trim().split(/\s+/);
    if (local.endsWith(from) && remote.endsWith(to) && inode !== '0') return Number(owner);
  }
  return undefined;
}

/** As the system's tables have it: "0100007F:0BB9" for port 3001 of 127.0.0.1. */
function placeOf(address = '127.0.0.1', port = 0): string {
  const bytes = new Uint8Array(address.replace('::ffff:', '').split('.').map(Number)).buffer;
  const hex = (value: number, length: number) => value.toString(16).toUpperCase().padStart(length, '0');
  return `${hex(new Uint32Array(bytes)[0] ?? 0, 8)}:${hex(port, 4)}`;
}
