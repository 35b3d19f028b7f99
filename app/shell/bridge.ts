import type { IncomingMessage } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { ToMain, ToPage } from '#contract/main/bridge.ts';
import type { SignedInUser } from '#contract/main/login.ts';
import type { MainMessages } from '#contract/main/main-messages.ts';
import { initialSharedValues, type SharedValues } from '#contract/main/shared-values.ts';
import { refusal } from './guard.ts';
import type { PageServer } from './page-server.ts';

/** So many bytes go in one message. */
const portion = 1 << 20;

/** Runs the operation that a page asked for. */
export type Operate = (windowId: string, operation: string, given: unknown[]) => Promise<unknown>;

/** The main process's end of the sockets that our pages open. */
export class PageBridge {
  /** Read freely, write by `share`. */
  readonly values: Readonly<SharedValues> = structuredClone(initialSharedValues);
  /** The signed-in user, for pages that begin. */
  findUser = (): SignedInUser | undefined => undefined;
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: 1 << 30 });
  private readonly windowOf = new Map<WebSocket, string>();

  constructor(
    private readonly operate: Operate,
    /** The id of the window that was given this key. */
    private readonly findWindow: (key: string) => string | undefined,
  ) {}

  /** Gives the pages of this server the shared values, and takes the sockets that they open. */
  attachTo(server: PageServer): void {
    server.snapshot = (asksAhead) => ({ values: this.values, user: asksAhead ? this.findUser() : undefined });
    server.http.on('upgrade', (request: IncomingMessage, socket, head) => {
      socket.on('error', ignoreHangUp);
      const [path, query] = (request.url ?? '').split('?');
      const windowId = this.findWindow(new URLSearchParams(query).get('key') ?? '');
      if (path !== '/shell/bridge' || !windowId || refusal(request.headers, server.secret, true)) {
        socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
        return;
      }
      this.sockets.handleUpgrade(request, socket, head, (page) => this.welcome(page, windowId));
    });
  }

  /** Gives every window the new value; resolves at once, the pages have it a moment later. */
  share<Name extends keyof SharedValues>(name: Name, value: SharedValues[Name]): void {
    Object.assign(this.values, { [name]: value });
    for (const page of this.windowOf.keys()) send(page, { shared: name, value });
  }

  /** Tells one window, or all of them. */
  tell<Name extends keyof MainMessages>(message: Name, value: MainMessages[Name], windowId?: string): void {
    for (const [page, id] of this.windowOf) if (id === (windowId ?? id)) send(page, { message, value });
  }

  close(): void {
    for (const page of this.windowOf.keys()) page.terminate();
  }

  private welcome(page: WebSocket, windowId: string): void {
    this.windowOf.set(page, windowId);
    page.on('error', ignoreHangUp);
    page.on('close', () => this.windowOf.delete(page));
    page.on('message', (text) => this.answer(page, windowId, JSON.parse(String(text), decodeBytes)));
    // A value may have changed between the page's snapshot and its socket.
    for (const [name, value] of Object.entries(this.values)) send(page, { shared: name as keyof SharedValues, value });
  }

  private async answer(page: WebSocket, windowId: string, { call, operation, given }: ToMain): Promise<void> {
    try {
      // What comes of it may be too large to be written.
      send(page, { answer: call, value: await this.operate(windowId, operation, given) });
    } catch (error) {
      send(page, { answer: call, error: error instanceof Error ? error.message : String(error) });
    }
  }
}

/** An error that nobody listens to would end the application, and any local program can cause one. */
function ignoreHangUp(): void {}

function send(page: WebSocket, message: ToPage): void {
  const portions: Uint8Array[] = [];
  const text = JSON.stringify(message, (_name, value) => takeBytes(value, portions));
  for (const each of portions) page.send(each);
  page.send(text);
}

/** Takes the bytes out of what holds them: a buffer whose own turn comes is a list of numbers by then, which no memory has room for. */
function takeBytes(value: unknown, portions: Uint8Array[]): unknown {
  const isHolder = typeof value === 'object' && value !== null && Object.values(value).some(isBytes);
  if (!isHolder) return value;
  const take = (held: unknown) => {
    if (!isBytes(held)) return held;
    const first = portions.length;
    for (let at = 0; at < held.length; at += portion) portions.push(held.subarray(at, at + portion));
    return { $bytes: [first, portions.length] };
  };
  if (Array.isArray(value)) return value.map(take);
  return Object.fromEntries(Object.entries(value).map(([name, held]) => [name, take(held)]));
}

const isBytes = (value: unknown): value is Uint8Array => value instanceof Uint8Array;

function decodeBytes(_name: string, value: { $bytes?: unknown; $nothing?: unknown } | null): unknown {
  if (value?.$nothing === true) return undefined;
  return typeof value?.$bytes === 'string' ? Buffer.from(value.$bytes, 'base64') : value;
}
