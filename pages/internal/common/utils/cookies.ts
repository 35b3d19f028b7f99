/** A stored preference of the interface, or the empty text. */
export function getCookie(name: string): string {
  return new URLSearchParams(document.cookie.replaceAll('; ', '&')).get(name) ?? '';
}

/** Keeps a preference for every window of the application, for 30 days unless told otherwise. */
export function setCookie(name: string, value: string, { days = 30 }: { days?: number } = {}): void {
  // biome-ignore lint/suspicious/noDocumentCookie: the preference must be there when the next window starts.
  document.cookie = `${encodeURIComponent(name)}=${encodeURIComponent(value)}; path=/; max-age=${days * 24 * 60 * 60}`;
}

export function deleteCookie(name: string): void {
  setCookie(name, '', { days: 0 });
}
