import { setTimeout as wait } from 'node:timers/promises';
import type { Film, FilmingOperations, FilmOrder } from '#contract/main/filming.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import type { Implementation } from './asker.ts';

/** How long the first and the last screen can be read, in milliseconds. */
const rest = 1200;
/** The least time between two pictures, in milliseconds. */
const pause = 60;
/** A first screen may be empty for good. */
const longestBlank = 5000;
/** A recording that takes longer hangs, or nobody would watch it. */
const longest = 120_000;

export const filmingOperations: Implementation<FilmingOperations> = {
  filmPrototype: ({ shell }, order) => film(shell, order),
};

async function film(shell: Shell, order: FilmOrder): Promise<Film> {
  const { pathname, protocol } = new URL(order.url);
  // The service leads these to a host of their own, where they have no rights of the user's.
  if (!/^https?:$/.test(protocol) || !pathname.startsWith('/prototype/')) throw new Error('This is no prototype.');
  const window = await shell.openWindow('measure.html', { hidden: true });
  const ending = setTimeout(() => void window.destroy().catch(console.error), longest);
  try {
    // Until its page comes, the window shows an empty one that is complete as well.
    await window.whenTrue(`'measureHTML' in globalThis`);
    await window.evaluate(`document.body.replaceChildren(); document.documentElement.style.background = 'white'`);
    const empty = await takePicture(window, order);
    await window.evaluate(`(${show})(${JSON.stringify(order)})`);
    // The prototype answers before it is painted, and the video would begin with an empty picture.
    const end = performance.now() + longestBlank;
    while (performance.now() < end && (await takePicture(window, order)) === empty) await wait(pause);
    return await record(window, order);
  } finally {
    clearTimeout(ending);
    if (!window.isClosed) await window.destroy().catch(console.error);
  }
}

/** Runs in the hidden window, and ends when the prototype shows. */
function show({ url, width, height, start }: FilmOrder): Promise<void> {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-scripts allow-forms allow-same-origin');
  // A device has no scroll bars.
  frame.setAttribute('scrolling', 'no');
  frame.style.cssText = `position: fixed; inset: 0 auto auto 0; width: ${width}px; height: ${height}px; border: 0; background: white`;
  frame.src = url;
  document.body.replaceChildren(frame);
  return new Promise((resolve, reject) => {
    addEventListener('message', ({ source, data }) => {
      if (source !== frame.contentWindow || !String(data).includes('"ready"')) return;
      if (start) frame.contentWindow?.postMessage(JSON.stringify({ id: 'qz_prototype', cmd: 'navigate', to: start }), '*');
      setTimeout(resolve, 300);
    });
    setTimeout(() => reject(new Error('The prototype does not answer.')), 60_000);
  });
}

async function takePicture(window: AppWindow, { width, height, scale }: FilmOrder): Promise<string> {
  const clip = { x: 0, y: 0, width, height, scale };
  const { data } = await window.session.send('Page.captureScreenshot', { format: 'jpeg', quality: 90, clip, captureBeyondViewport: true });
  return data;
}

async function record(window: AppWindow, order: FilmOrder): Promise<Film> {
  const begin = performance.now();
  const now = () => (performance.now() - begin) / 1000;
  const pictures: { at: number; jpeg: string }[] = [];
  const pressed: number[] = [];
  let isOver = false;
  const press = async () => {
    await wait(rest);
    for (const { x, y, after } of order.taps) {
      await wait(after);
      pressed.push(now());
      const at = { x, y, button: 'left', clickCount: 1 };
      await window.session.send('Input.dispatchMouseEvent', { ...at, type: 'mousePressed' });
      await window.session.send('Input.dispatchMouseEvent', { ...at, type: 'mouseReleased' });
    }
    await wait(rest);
  };
  const pressing = press().finally(() => {
    isOver = true;
  });
  while (!isOver) {
    const at = now();
    const jpeg = await takePicture(window, order);
    if (jpeg !== pictures.at(-1)?.jpeg) pictures.push({ at, jpeg });
    await wait(pause);
  }
  await pressing;
  return { pictures, seconds: now(), pressed };
}
