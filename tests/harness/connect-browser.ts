import { once } from 'node:events';
import { type Browser, type ConnectOverCDPOptions, type ConnectOverCDPTransport, chromium } from 'playwright';
import { WebSocket } from 'ws';
import { tellErrors } from './page-errors.ts';
import { patience } from './patience.ts';
import { type Message, Requests } from './Requests.ts';

/**
 * Drives the browser that listens at this port. By itself Playwright would have it pack all that it says, though nothing leaves this machine,
 * and unpack it here.
 */
export async function connectBrowser(port: number | string, options?: ConnectOverCDPOptions): Promise<Browser> {
  const { webSocketDebuggerUrl } = await (await fetch(`http://127.0.0.1:${port}/json/version`)).json();
  const socket = new WebSocket(webSocketDebuggerUrl, { perMessageDeflate: false, maxPayload: 2 ** 28 });
  await once(socket, 'open');
  const requests = new Requests((message) => socket.send(JSON.stringify(message)));
  const transport: ConnectOverCDPTransport = {
    send: (message) => requests.send(message as Message),
    close: () => socket.close(),
  };
  // What follows from a message is done before the next one comes.
  socket.on('message', (text) =>
    setImmediate(() => {
      const message = JSON.parse(String(text));
      requests.learn(message);
      transport.onmessage?.(message);
    }),
  );
  socket.on('close', () => setImmediate(() => transport.onclose?.()));
  const browser = await chromium.connectOverCDP(transport, { timeout: patience, ...options });
  for (const context of browser.contexts()) requests.watch(context);
  tellErrors(browser.contexts());
  return browser;
}
