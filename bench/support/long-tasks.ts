import type { Page } from 'playwright';

/** What people notice, in milliseconds. */
export const noticed = async (): Promise<number> => 100;

/** Has each page of the window note for how long it stood still at most. */
export const noteLongTasks = (page: Page): Promise<unknown> => page.addInitScript(noteTasks);

export const longestTask = (page: Page): Promise<number> => page.evaluate(() => Reflect.get(globalThis, 'longestTask'));

/** Leaves out what has been so far, as the opening of a page. */
export const forgetTasks = (page: Page): Promise<unknown> => page.evaluate(() => Object.assign(globalThis, { longestTask: 0 }));

/** The browser tells of tasks of 50 ms and more. */
function noteTasks(): void {
  Object.assign(globalThis, { longestTask: 0 });
  const note = (list: PerformanceObserverEntryList) => {
    const longest = Math.max(Reflect.get(globalThis, 'longestTask'), ...list.getEntries().map(({ duration }) => duration));
    Object.assign(globalThis, { longestTask: longest });
  };
  new PerformanceObserver(note).observe({ type: 'longtask', buffered: true });
}
