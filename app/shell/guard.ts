import { timingSafeEqual } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';

export const pageHost = 'app.localhost';
/** Pages keep this origin while the port behind it changes, so what they store lasts. */
export const pageOrigin = `http://${pageHost}`;
export const shellCookieName = 'shell';

/**
 * Why a request is not from a page of ours; undefined when it is. The host stops names that were rebound to this machine (DNS rebinding),
 * the cookie stops other programs, and the origin stops other web content in our own browser (CSRF).
 */
export function refusal(headers: IncomingHttpHeaders, secret: string, needsOrigin: boolean): string | undefined {
  if (headers.host !== pageHost) return `it was sent to ${headers.host}`;
  if (!isSame(cookieOf(headers.cookie), secret)) return 'it has no valid cookie';
  if (needsOrigin && headers.origin !== pageOrigin) return `it comes from ${headers.origin}`;
  const site = headers['sec-fetch-site'];
  return site && site !== 'same-origin' && site !== 'none' ? `it is ${site}` : undefined;
}

function cookieOf(header = ''): string {
  const pair = header.split('; ').find((pair) => pair.startsWith(`${shellCookieName}=`));
  return pair?.slice(shellCookieName.length + 1) ?? '';
}

function isSame(given: string, expected: string): boolean {
  const [left, right] = [Buffer.from(given), Buffer.from(expected)];
  return left.length === right.length && timingSafeEqual(left, right);
}
