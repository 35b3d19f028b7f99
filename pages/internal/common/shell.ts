import './utils/random-uuid.ts';
import { tellLocale } from '#contract/locale.ts';
import type { BridgeSnapshot, ToMain, ToPage } from '#contract/main/bridge.ts';
import type { SignedInUser } from '#contract/main/login.ts';
import type { MainMessages } from '#contract/main/main-messages.ts';
import type { MainOperations } from '#contract/main/main-operations.ts';
import { initialSharedValues, type SharedValues } from '#contract/main/shared-values.ts';

const snapshot = readSnapshot();

/** The main process: `await shell.openWindow('editor.html')`. A failed operation rejects with the reason. */
export const shell = new Proxy({} as Record<string, unknown>, {
  get(operations, name: string) {
    // A promise that resolves with this object asks it for `then`.
    if (name === 'then') return undefined;
    operations[name] ??= (...given: unknown[]) => call(name, given);
    return operations[name];
  },
}) as unknown as Readonly<MainOperations>;

/** The values that all windows share, always current: `if (shared.offline.prop) …`. */
export const shared: Readonly<SharedValues> = snapshot?.values ?? structuredClone(initialSharedValues);

tellLocale(shared.locale);

/** The page shows in a window of the application, not in somebody's browser. */
export const isInApplication: boolean = snapshot !== undefined;

/** The user who is signed in, as far as this page was told with its first byte. */
export const userAtStart: SignedInUser | undefined = snapshot?.user;

/** Calls `listener` for each message of this name until the lifetime ends. */
export function onMessage<Name extends keyof MainMessages>(
  name: Name,
  listener: (value: MainMessages[Name]) => void,
  lifetime: AbortSignal,
): void {
  messages.addEventListener(name, (event) => listener((event as CustomEvent).detail), { signal: lifetime });
}

/** Calls `listener` whenever the main process has given a shared value anew. */
export function onShared(name: keyof SharedValues, listener: () => void, lifetime: AbortSignal): void {
  messages.addEventListener(`shared ${name}`, listener, { signal: lifetime });
}

/** Keeps the page, when the window is to close or to load another one while it `isNeeded`, until `mayClose` answers true. */
export function guardClose(mayClose: () => boolean | Promise<boolean>, lifetime: AbortSignal, isNeeded = () => true): void {
  let isAllowed = false;
  const decide = async (next: string | null) => {
    isAllowed = await mayClose();
    if (!isAllowed) await shell.keepWindow();
    else if (next === null) await shell.destroyWindow();
    else if (next === location.href) location.reload();
    else location.assign(next);
  };
  addEventListener('beforeunload', (event) => isAllowed || !isNeeded() || event.preventDefault(), { signal: lifetime });
  onMessage('close-requested', decide, lifetime);
}

const messages = new EventTarget();
/** The bytes of the message that comes next. */
let portions: ArrayBuffer[] = [];
const pending = new Map<number, { resolve: (value: unknown) => void; reject: (reason: Error) => void }>();
let calls = 0;
let socket: Promise<WebSocket> | undefined;

const hasEnded = new Error('The main process has ended');
// Its windows go with it. Whoever waits for an answer is told, and where nobody does it is no fault, nor in a module that is only starting.
addEventListener('unhandledrejection', (event) => event.reason === hasEnded && event.preventDefault());
addEventListener('error', (event) => event.error === hasEnded && event.preventDefault());

async function call(operation: string, given: unknown[]): Promise<unknown> {
  const connection = await connect();
  return new Promise((resolve, reject) => {
    const message: ToMain = { call: ++calls, operation, given };
    connection.send(JSON.stringify(message, encodeBytes));
    pending.set(message.call, { resolve, reject });
  });
}

function connect(): Promise<WebSocket> {
  socket ??= new Promise((resolve, reject) => {
    if (!snapshot) return reject(new Error('This page runs outside the application'));
    const opening = new WebSocket(`/shell/bridge?key=${globalThis.shellWindowKey}`);
    opening.binaryType = 'arraybuffer';
    opening.onopen = () => resolve(opening);
    opening.onmessage = ({ data }) => {
      if (typeof data === 'string') receive(read(data));
      else portions.push(data);
    };
    opening.onclose = () => {
      reject(hasEnded);
      for (const { reject } of pending.values()) reject(hasEnded);
      pending.clear();
      portions = [];
      socket = undefined;
    };
  });
  return socket;
}

function receive(message: ToPage): void {
  if ('shared' in message) {
    Object.assign(shared, { [message.shared]: message.value });
    messages.dispatchEvent(new Event(`shared ${message.shared}`));
  } else if ('message' in message) {
    messages.dispatchEvent(new CustomEvent(message.message, { detail: message.value }));
  } else {
    const call = pending.get(message.answer);
    pending.delete(message.answer);
    if (message.error === undefined) call?.resolve(message.value);
    else call?.reject(new Error(message.error));
  }
}

function readSnapshot(): BridgeSnapshot | undefined {
  const element = document.getElementById('main-process');
  // The snapshot proves who the user is: whatever copies the page must not find it.
  element?.remove();
  return element ? JSON.parse(element.textContent) : undefined;
}

function encodeBytes(_name: string, value: unknown): unknown {
  if (value === undefined) return { $nothing: true };
  return value instanceof Uint8Array ? { $bytes: value.toBase64() } : value;
}

function read(text: string): ToPage {
  if (portions.length === 0 && !text.includes('"$bytes"')) return JSON.parse(text);
  const sent = portions;
  portions = [];
  return JSON.parse(text, (_name, value) => (Array.isArray(value?.$bytes) ? join(sent.slice(...value.$bytes)) : value));
}

function join(parts: readonly ArrayBuffer[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((sum, { byteLength }) => sum + byteLength, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(new Uint8Array(part), at);
    at += part.byteLength;
  }
  return whole;
}

declare global {
  /** Set in every document of ours before its first script. */
  var shellWindowId: string;
  var shellWindowKey: string;
  /** What was pressed before any script of the page ran, and until all had. */
  var shellEarlyKeys: readonly KeyboardEvent[] | undefined;
  var shellEarlyPresses: readonly PointerEvent[] | undefined;
}

// Shared values and messages arrive from the start, not only after a first call.
if (snapshot) void connect();
// These are for the console and for tests; our own code imports them.
Object.assign(globalThis, { shell, shared });
Object.assign(globalThis, shared.flavour);
