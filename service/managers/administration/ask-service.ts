import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';

export type CommandAnswer = { said: string } | { refused: string };

export const socketIn = (data: string): string => join(data, 'commands.socket');

/** Asks the service that is at work in a data folder to run a command; undefined where none is. */
export async function askService(data: string, words: string[]): Promise<CommandAnswer | undefined> {
  const socket = connect({ path: socketIn(data), allowHalfOpen: true });
  try {
    await once(socket, 'connect');
  } catch {
    return undefined;
  }
  socket.end(JSON.stringify(words));
  return JSON.parse(await text(socket));
}
