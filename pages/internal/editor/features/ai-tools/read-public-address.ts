const privateHost = /^(10\.|127\.|169\.254\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|0\.)/;

/** Reads the address of a page that everybody can reach, with "https://" in front where it was entered without a scheme. */
export function readPublicAddress(entered: string): string | undefined {
  const address = /^https?:\/\//i.test(entered) ? entered : `https://${entered}`;
  const { hostname = '', href } = URL.parse(address) ?? {};
  const isNumber = /^[\d.]+$/.test(hostname);
  const isPublic = isNumber ? !privateHost.test(hostname) : /\.[^\d\W_]{2,}$|\.xn--[\w-]+$/i.test(hostname);
  return isPublic && !/\s/.test(entered) ? href && address : undefined;
}
