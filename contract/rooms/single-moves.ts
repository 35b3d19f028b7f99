import type { Change } from './changes.ts';

/** The moves of one record, each in a record of its own, as every version knows them; nothing for another record. */
export function singleMoves(change: Change): Change<'propObject'>[] | undefined {
  if (change.type !== 'moveComponents') return undefined;
  const written = { type: 'propObject', propName: 'ecoordinates', action: null, isFollowed: true } as const;
  return change.places.map(([cid, eid, propValue]) => ({ ...written, cid, eid, propValue }));
}
