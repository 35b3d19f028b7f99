import type { Page } from 'playwright';

const calls = '**/remote/**';

/** From now on nothing of a window reaches the service, until the answered function is called. */
export async function cutOff(editor: Page): Promise<() => Promise<void>> {
  await editor.route(calls, (route) => route.abort());
  await editor.evaluate(() => void qz_main.rtc?.socket?.disconnect());
  return async () => {
    await editor.unroute(calls);
    await editor.evaluate(() => void qz_main.rtc?.socket?.connect());
  };
}
