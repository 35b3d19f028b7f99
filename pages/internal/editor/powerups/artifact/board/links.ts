import { isRecord } from '#contract/plain-data.ts';
import type { LinkedItem } from '#contract/powerups/artifact/board-calls.ts';
import type { Operation } from './ArtifactBoard.ts';
import { boardItemType } from './kinds.ts';

/** What an application may see of the board, and perhaps change. */
export interface ItemLink {
  readonly cid: string;
  readonly edit: boolean;
  /** The application has made it. */
  readonly own: boolean;
  /** The user who has linked the item; `at` says when. */
  readonly by: string;
  readonly at: number;
}

export const MAX_LINKS = 200;

/** Reads the links that a tile stores in `artifactLinks`, the oldest first. */
export function readLinks(text: string): readonly ItemLink[] {
  try {
    const links: unknown = JSON.parse(text);
    const isLink = (link: unknown): link is ItemLink => isRecord(link) && typeof link.cid === 'string';
    return Array.isArray(links) ? joined(links.filter(isLink)) : [];
  } catch {
    return [];
  }
}

/** A link only ever gains rights. Of too many the oldest goes that the application has not made itself. */
export function withLinks(links: readonly ItemLink[], added: readonly ItemLink[]): readonly ItemLink[] {
  const all = [...joined([...links, ...added])];
  while (all.length > MAX_LINKS) {
    const oldest = all.findIndex(({ own }) => !own);
    all.splice(Math.max(0, oldest), 1);
  }
  return all;
}

/** One for each item: two windows may have linked the same one at once. */
function joined(links: readonly ItemLink[]): readonly ItemLink[] {
  const found = new Map<string, ItemLink>();
  for (const link of links) {
    const known = found.get(link.cid);
    const has = (right: 'edit' | 'own') => known?.[right] === true || link[right] === true;
    found.set(link.cid, { ...link, ...known, edit: has('edit'), own: has('own') });
  }
  return [...found.values()];
}

/** Tells an application what it may do. Afterwards it hears of each linked item in full. */
export const can: Operation<'can'> = (board) => {
  const linked = board.linkedItems;
  for (const [, component] of linked) board.events.watchAnew(component);
  return {
    readonly: !board.canWrite,
    grants: board.permissions.given,
    links: linked.map(([{ cid, edit, own }, component]): LinkedItem => {
      return { cid, type: boardItemType(component), componentType: component.NAME, edit: edit || own, own };
    }),
  };
};
