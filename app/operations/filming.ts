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
    // What is pressed soon after a scaled picture comes to another place. So the prototype itself is scaled, and fills the window.
    const size = { width: Math.round(order.width * order.scale), height: Math.round(order.height * order.scale) };
    await window.session.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor: 1, mobile: false });
    const empty = await takePicture(window);
    await window.evaluate(`(${show})(${JSON.stringify(order)})`);
    // The prototype answers before it is painted, and the video would begin with an empty picture.
    const end = performance.now() + longestBlank;
    while (performance.now() < end && (await takePicture(window)) === empty) await wait(pause);
    return await record(window, order);
  } finally {
    clearTimeout(ending);
    if (!window.isClosed) await window.destroy().catch(console.error);
  }
}

/** Runs in the hidden window, and ends when the prototype shows. */
function show({ url, width, height, scale, start }: FilmOrder): Promise<void> {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-scripts allow-forms allow-same-origin');
  // A device has no scroll bars.
  frame.setAttribute('scrolling', 'no');
  frame.style.cssText = `position: fixed; inset: 0 auto auto 0; width: ${width}px; height: ${height}px; border: 0; background: white`;
  Object.assign(frame.style, { scale, transformOrigin: '0 0' });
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

async function takePicture({ session }: AppWindow): Promise<string> {
  const { data } = await session.send('Page.captureScreenshot', { format: 'jpeg', quality: 90 });
  return data;
}

async function record(window: AppWindow, order: FilmOrder): Promise<Film> {
  const begin = performance.now();
  const now = () => (performance.now() - begin) / 1000;
  const pictures: { at: number; jpeg: string }[] = [];
  const pressed: number[] = [];
  /** The last picture is taken when the time is over, so that a slow machine misses no screen. */
  const filmFor = async (time: number) => {
    const end = now() + time / 1000;
    for (let at = now(); ; at = now()) {
      const jpeg = await takePicture(window);
      if (jpeg !== pictures.at(-1)?.jpeg) pictures.push({ at, jpeg });
      if (at >= end) return;
      await wait(Math.min(pause, Math.max(0, end - now()) * 1000));
    }
  };
  await filmFor(rest);
  for (const { x, y, after } of order.taps) {
    await filmFor(after);
    pressed.push(now());
    const at = { x: x * order.scale, y: y * order.scale, button: 'left', clickCount: 1 };
    await window.session.send('Input.dispatchMouseEvent', { ...at, type: 'mousePressed' });
    await window.session.send('Input.dispatchMouseEvent', { ...at, type: 'mouseReleased' });
  }
  await filmFor(rest);
  return { pictures, seconds: now(), pressed };
}
