import { once } from 'node:events';
import {
  type Browser,
  type BrowserContext,
  type ConnectOverCDPOptions,
  type ConnectOverCDPTransport,
  chromium,
  type Page,
} from 'playwright';
import { WebSocket } from 'ws';
import { patience } from './patience.ts';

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
  socket.on('message', (message) => setImmediate(() => transport.onmessage?.(JSON.parse(String(message)))));
  socket.on('close', () => setImmediate(() => transport.onclose?.()));
  const browser = await chromium.connectOverCDP(transport, { timeout: patience, ...options });
  for (const context of browser.contexts()) requests.watch(context);
  return browser;
}

interface Message {
  id: number;
  method: string;
  sessionId?: string;
}

/**
 * Playwright has a browser tell it of every request, which takes a tenth of all that a window costs to open. Here the browser tells of them only
 * once a test listens for requests or answers some itself.
 */
class Requests {
  private areHeard = false;
  /** Those who wanted to hear of requests: a message for each page and frame. */
  private readonly unheard: Message[] = [];

  constructor(private readonly pass: (message: Message) => void) {}

  send(message: Message): void {
    if (message.method === 'Fetch.enable') this.hear();
    const isUnheard = message.method === 'Network.enable' && !this.areHeard;
    if (isUnheard) this.unheard.push(message);
    this.pass(isUnheard ? { ...message, method: 'Network.disable' } : message);
  }

  watch(context: BrowserContext): void {
    this.watchListeners(context);
    for (const page of context.pages()) this.watchListeners(page);
    context.on('page', (page) => this.watchListeners(page));
  }

  /** As any emitter of Node's, these tell of new listeners. */
  private watchListeners(emitter: BrowserContext | Page): void {
    (emitter as unknown as NodeJS.EventEmitter).on('newListener', (event) => {
      if (/^re(quest|sponse)/.test(String(event))) this.hear();
    });
  }

  private hear(): void {
    this.areHeard = true;
    // Playwright takes the answer to 0 for an event that nobody awaits.
    for (const message of this.unheard.splice(0)) this.pass({ ...message, id: 0 });
  }
}
