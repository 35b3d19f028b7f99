import type { Edit } from './edits.ts';

/** How an edit changes the order of a page's components, or of the project's pages; all by their ids. */
export interface Reordering {
  readonly removed?: readonly string[];
  /** Ids that come to the end, unless they are there. */
  readonly added?: readonly string[];
  /** New places among all, the lowest first. */
  readonly places?: readonly (readonly [id: string, index: number])[];
}

export function reorder(order: readonly string[], { removed = [], added = [], places = [] }: Reordering): string[] {
  const known = new Set(order);
  const moved = places.filter(([id]) => known.has(id) || added.includes(id));
  const taken = new Set([...removed, ...moved.map(([id]) => id)]);
  const next = [...order, ...added.filter((id) => !known.has(id))].filter((id) => !taken.has(id));
  for (const [id, index] of moved) next.splice(index, 0, id);
  return next;
}

/** What an edit does to the order of the pages, in a window and in the service alike. */
export function treeReordering(edit: Edit): Reordering {
  if (edit.cmd === 'delPage') return { removed: [edit.eid] };
  if (edit.cmd === 'updatePageParent') return { places: edit.places ?? [[edit.eid, edit.pos]] };
  if (edit.cmd !== 'addPage') return {};
  const isPlaced = edit.pind !== undefined && edit.pind >= 0;
  return { added: [edit.eid], places: isPlaced ? [[edit.eid, edit.pind as number]] : [] };
}
