/** Where those connect who look at a public link. They belong to the room, but send nothing to it. */
export const visitorsPath = '/visitors';

/** What the visitor may fetch anew: a page, or with an empty `eid` the list of pages; the comments; the document. It names nobody. */
export type SavedNews = { readonly cmd: 'savePage'; readonly eid: string } | { readonly cmd: 'addComment' | 'docSaved' };

export interface VisitorEvents {
  updatemsg(handshakeName: '', news: SavedNews): void;
}
