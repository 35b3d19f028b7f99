import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { isOnThisMachine } from '#contract/records/ProviderRecord.ts';

export interface RedirectListener {
  /** The address with the port that was taken. */
  address: string;
  /** The address that the browser was sent to; undefined when the lifetime has ended first. */
  response: Promise<URL | undefined>;
  close(): void;
}

/** Waits on this machine for the browser to come back from the provider with `state`. Rejects when the port is taken. */
export async function listenForRedirect(redirect: string, state: string, lifetime: AbortSignal): Promise<RedirectListener> {
  const address = new URL(redirect);
  if (!isOnThisMachine(address)) throw new Error('The provider would not answer to this computer');
  const server = createServer().listen(Number(address.port), '127.0.0.1');
  await once(server, 'listening');
  const close = () => void server.close();
  if (lifetime.aborted) close();
  lifetime.throwIfAborted();
  address.port = String((server.address() as AddressInfo).port);
  const response = new Promise<URL | undefined>((resolve) => {
    lifetime.addEventListener('abort', () => resolve(undefined), { once: true });
    server.on('request', ({ url = '' }, reply) => {
      const given = new URL(address);
      given.search = url.split('?').slice(1).join('?');
      // Any page that the user has open can ask here.
      const isOurs = given.searchParams.get('state') === state;
      reply.writeHead(isOurs ? 200 : 404, { 'content-type': 'text/html; charset=utf-8', connection: 'close' }).end(isOurs ? lastPage : '');
      if (isOurs) resolve(given);
    });
  });
  return { address: address.href, response, close };
}

const lastPage = `<!doctype html><html lang="en"><meta name="color-scheme" content="light dark"><title>Quazel</title>
<p style="margin-top: 40vh; text-align: center; font: 16px system-ui">You can close this tab and go back to Quazel.</p>`;
