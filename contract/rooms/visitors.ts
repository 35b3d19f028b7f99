/** Where those connect who look at a public link. They belong to the room, but send nothing to it. */
export const visitorsPath = '/visitors';

/** A saved text that the visitor may fetch anew: a page, or with an empty `eid` the list of pages. It names nobody. */
export interface SavedNews {
  readonly cmd: 'savePage';
  readonly eid: string;
}

export interface VisitorEvents {
  updatemsg(handshakeName: '', news: SavedNews): void;
}
