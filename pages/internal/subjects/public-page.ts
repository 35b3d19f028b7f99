import { isShutOut } from '#common/remote.ts';
import { shared } from '#common/shell.ts';

/**
 * Reads the data that the service has written into a page for a visitor's browser, which from then on calls that service. Undefined in the
 * application.
 */
export function readPublicPage<Values>(): Values | undefined {
  const text = document.getElementById('public-view')?.textContent;
  if (!text) return undefined;
  shared.service.url = `${location.origin}/`;
  return JSON.parse(text);
}

/**
 * Loads the page again where its link was closed, or got a key, while it was on its way: the service then shows that, or asks for the key. It
 * does so once only.
 */
export function returnToDoor(problem: Error): void {
  const [arrival] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (isShutOut(problem) && arrival?.type !== 'reload') location.reload();
}

/** The service has laid the mark over such a page, for a visitor with a slow line. */
export const endStartingMark = (): void => document.querySelector('body > .qz-starting')?.remove();
