/** Where those connect who look at a public link. They belong to the room, but send nothing to it. */
export const visitorsPath = '/visitors';

/** What the visitor has come to see: a project by its id, or a workspace by the end of its link, which tells no news. */
export type VisitedLink = { readonly project: string } | { readonly space: string };

/** What the visitor may fetch anew: a page, or with an empty `eid` the list of pages; the comments; the document. It names nobody. */
export type SavedNews = { readonly cmd: 'savePage'; readonly eid: string } | { readonly cmd: 'addComment' | 'docSaved' };

export interface VisitorEvents {
  updatemsg(handshakeName: '', news: SavedNews): void;
}
