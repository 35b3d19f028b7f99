import type { IceServer } from '#contract/rooms/room.ts';

/** What helps windows to reach each other where their networks keep them apart: settings of the service. */
export function iceServers(): IceServer[] {
  const { QZ_RELAY_SERVERS: urls, QZ_RELAY_USER: username, QZ_RELAY_PASSWORD: credential } = process.env;
  return urls ? [{ urls: urls.split(',').map((url) => url.trim()), ...(username && { username }), ...(credential && { credential }) }] : [];
}
