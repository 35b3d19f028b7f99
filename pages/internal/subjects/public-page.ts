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

/** The service has laid the mark over such a page, for a visitor with a slow line. */
export const endStartingMark = (): void => document.querySelector('body > .qz-starting')?.remove();
