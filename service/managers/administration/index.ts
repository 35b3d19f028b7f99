/*
 * Listens on a socket in the service's folder and answers one command for each connection. The
 * asker sends a JSON list of words and ends its side; the command is then run, the database
 * persisted, and a JSON answer sent back as said or refused.
 */
import { rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import type { Manager } from '../../base/manager.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal, sentenceOf } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { type CommandAnswer, socketIn } from './ask-service.ts';
import { commands } from './commands.ts';

/** What whoever runs a team's service can do by `quazel` there. It comes through a file that only the service's own user and root can open. */
export default {
  start(service) {
    if (!publicAddress) return;
    const path = socketIn(service.folder);
    // A socket file left from an earlier run would keep listen from taking the path.
    rmSync(path, { force: true });
    // The asker ends its side to mark the end of its words. Without allowHalfOpen the socket would
    // close this side as well, before the answer is written.
    const server = createServer({ allowHalfOpen: true }, (socket) => void reply(service, socket));
    server.on('error', ({ message }) => service.report(`"quazel members" and its like do not work: ${message}`)).listen(path);
    service.lifetime.addEventListener('abort', () => server.close());
  },
} satisfies Manager;

async function reply(service: Service, socket: Socket): Promise<void> {
  socket.on('error', () => {});
  // Reading to the end would otherwise destroy the socket, which still has to carry the answer.
  const answer = await text(socket.iterator({ destroyOnReturn: false })).then(
    (given) => run(service, JSON.parse(given)),
    (error) => ({ refused: String(error) }),
  );
  await service.database.persist();
  socket.end(JSON.stringify(answer));
}

async function run(service: Service, [name = '', ...words]: string[]): Promise<CommandAnswer> {
  try {
    // Keeps inherited names such as "toString" from passing as commands.
    const command = Object.hasOwn(commands, name) && commands[name];
    if (!command) throw new Refusal(`There is no "quazel ${name}".`);
    return { said: await command(service, ...words) };
  } catch (error) {
    if (!(error instanceof Refusal)) service.report(`"quazel ${name}" failed: ${(error as Error).stack}`);
    return { refused: sentenceOf(error) };
  }
}
