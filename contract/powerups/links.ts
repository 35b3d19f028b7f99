/** Joins two things of a document by their ids. */
export interface DocumentLink {
  readonly id: string;
  readonly from: string;
  readonly to: string;
}

/** The links that lack one of their ends: a co-editor has deleted it at the same moment, and may bring it back. */
export function looseLinks<Each extends DocumentLink>(links: readonly Each[], things: Iterable<{ readonly id: string }>): Each[] {
  const ids = new Set(Array.from(things, ({ id }) => id));
  return links.filter(({ from, to }) => !ids.has(from) || !ids.has(to));
}
