let frameKey = '';

/** What the service has given this window for the applications of its project. */
export function keepFrameKey(key = ''): void {
  frameKey = key;
}

/** The address of an application or a prototype, as the service lets this window have it. */
export const withFrameKey = (address: string): string =>
  address && frameKey ? `${address}${address.includes('?') ? '&' : '?'}k=${frameKey}` : address;
