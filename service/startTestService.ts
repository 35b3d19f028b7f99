import { subscribe } from 'node:diagnostics_channel';
import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { publicAddress } from './base/origins.ts';
import { connectTestClient } from './connectTestClient.ts';
import { findTestPort } from './findTestPort.ts';
import { isOfDomain } from './managers/sharing/Members.ts';
import { startService } from './server.ts';
import type { NewAccount, UserRow } from './store/Accounts.ts';

/** Those of `fetch`, which keeps them for its next requests. */
const connections = new Set<Socket>();
subscribe('undici:client:connected', (message) => {
  const { socket } = message as { socket: Socket };
  connections.add(socket);
  socket.once('close', () => connections.delete(socket));
});

/** A request that is sent before `fetch` has noticed the end of its connection would fail. */
async function endOfConnections(port: number): Promise<void> {
  const open = [...connections].filter(({ remotePort }) => remotePort === port);
  await Promise.all(open.map((socket) => new Promise((resolve) => socket.once('close', resolve))));
}

/** Starts a service for tests with an empty data folder, and answers the managers as a page sees them. */
export async function startTestService() {
  const data = await mkdtemp(join(tmpdir(), 'quazel-service-'));
  const report = (sentence: string) => sentence.startsWith('Mail') || console.error(sentence);
  const port = await findTestPort();
  // Also where it has an address for other computers.
  const url = `http://localhost:${port}/`;
  let running = await startService({ data, port, report });
  /** Makes an account also where nobody signs up by themselves: an address of a named domain counts as confirmed, any other as invited. */
  const create = async (account: NewAccount) => {
    const { accounts } = running.service;
    await accounts.signUp(account);
    if (isOfDomain(account.username, process.env.QZ_TRUSTED_MAIL_DOMAINS)) accounts.markVerified(account.username);
  };
  return {
    ...connectTestClient(url, publicAddress && create),
    url,
    data,
    /** The test's own address for what the service has at `address`. */
    here: (address: string) => address.replace(running.service.url, url),
    /** The running service, for what no call can do or show. */
    get inside() {
      return running.service;
    },
    /** Runs SQL that changes who may do what, or what lies in the trash. */
    changeRights: (sql: string, ...values: unknown[]) =>
      running.service.rooms.changeRights(() => running.service.database.run(sql, ...values)),
    /** Lets them edit in a workspace of the owner, whose team they are then. */
    addToTeam(owner: UserRecord, ...mates: UserRecord[]): void {
      const { spaces, accounts, database } = running.service;
      const { id } = spaces.create(accounts.find(owner.username) as UserRow, { id: crypto.randomUUID(), title: 'Team' });
      for (const { username } of mates)
        database.run(
          "INSERT INTO spaceMembers (spaceid, userid, type, seat, hasSeat) VALUES (?, ?, 'Editor', ?, 1)",
          id,
          username,
          owner.company,
        );
    },
    /** Ends the service and starts it again, with the same data and address. */
    async restart() {
      await running.close();
      await endOfConnections(port);
      running = await startService({ data, port, report });
    },
    /** The text of the newest mail in the outbox. */
    lastMail(): string {
      const outbox = join(data, 'outbox');
      return readFileSync(join(outbox, readdirSync(outbox).sort().at(-1) ?? ''), 'utf8');
    },
    async close() {
      await running.close();
      await rm(data, { recursive: true });
    },
  };
}
