/** What a link carries. */
export interface TextLink {
  readonly href: string;
  readonly target?: string | null;
  readonly internal?: string | null;
  readonly design?: string | null;
}

/** Whether a text is a link: an outside address, a heading ("#") or a component ("@"). */
export const isLink = (url: string): boolean => /^(https?:|mailto:|#|@)/i.test(url);

/** The address of a link that somebody has typed: a host alone is one of the web. */
export const typedLink = (typed: string): string => (isLink(typed) ? typed : `https://${typed}`);

/** Reads a stored link, which is an address, or the JSON text of one with where it opens. */
export function readLink(stored: string): TextLink {
  if (!stored.startsWith('{')) return { href: stored };
  try {
    const { href = '', target, internal, design } = JSON.parse(stored);
    return { href: String(href), target, internal, design };
  } catch {
    return { href: stored };
  }
}

export function writeLink({ href = '', target, internal, design }: Partial<TextLink>, isBare: boolean): string {
  return isBare ? href : JSON.stringify({ href, target: target ?? '_blank', internal: internal ?? 'false', design: design ?? 'false' });
}
