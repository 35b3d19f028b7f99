import { createHmac } from 'node:crypto';
import type { IceServer } from '#contract/rooms/room.ts';
import type { UserRow } from '../store/Accounts.ts';

/** In seconds. It is longer than a meeting, as some servers check it again with each renewal. */
const lifetime = 12 * 3600;

/**
 * What helps windows to reach each other where their networks keep them apart: settings of the service. With a secret that it shares with
 * the TURN servers, each user gets a name and a password that soon end.
 */
export function iceServers({ accountId }: Pick<UserRow, 'accountId'>): IceServer[] {
  const { QZ_RELAY_SERVERS: servers, QZ_RELAY_SECRET: secret, QZ_RELAY_USER: username, QZ_RELAY_PASSWORD: credential } = process.env;
  if (!servers) return [];
  const urls = servers.split(',').map((url) => url.trim());
  if (!secret) return [{ urls, ...(username && { username }), ...(credential && { credential }) }];
  // It goes through the network in the clear, so it has nobody's address.
  const name = `${Math.floor(Date.now() / 1000) + lifetime}:${accountId}`;
  return [{ urls, username: name, credential: createHmac('sha1', secret).update(name).digest('base64') }];
}
