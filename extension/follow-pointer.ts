import type { ExtensionReply, PointerRow } from './requests.ts';

// Runs in the page that is recorded, and tells the recorder what the pointer does there.

/** In milliseconds, between two places of the pointer, and between two messages. */
const [grain, pause] = [30, 250];

// The script may run in the same page twice; a page that was loaded again starts anew.
if (!Reflect.get(globalThis, 'followsPointer')) followPointer();

function followPointer(): void {
  const end = new AbortController();
  Object.assign(globalThis, { followsPointer: true });
  end.signal.addEventListener('abort', () => Object.assign(globalThis, { followsPointer: false }));
  let rows: PointerRow[] = [];
  let last = 0;
  let isWaiting = false;
  const send = async () => {
    isWaiting = false;
    const pointer = rows;
    rows = [];
    const reply = (await chrome.runtime.sendMessage({ pointer }).catch(() => undefined)) as ExtensionReply<boolean> | undefined;
    // The recording is over.
    if (!reply) end.abort();
  };
  const note = ({ clientX, clientY, type }: PointerEvent) => {
    const [now, isClick] = [Date.now(), type === 'pointerdown'];
    if (!isClick && now - last < grain) return;
    last = now;
    rows.push([now, clientX / innerWidth, clientY / innerHeight, isClick]);
    if (!isWaiting) setTimeout(send, pause);
    isWaiting = true;
  };
  for (const type of ['pointermove', 'pointerdown'] as const)
    addEventListener(type, note, { capture: true, passive: true, signal: end.signal });
}
