import type { Page } from 'playwright';

const calls = '**/remote/**';

/** Cuts a window off from the service, until the answered function is called. */
export async function cutOff(editor: Page): Promise<() => Promise<void>> {
  await editor.route(calls, (route) => route.abort());
  await editor.evaluate(() => void qz_main.rtc?.socket?.disconnect());
  return async () => {
    await editor.unroute(calls);
    await editor.evaluate(() => void qz_main.rtc?.socket?.connect());
  };
}
