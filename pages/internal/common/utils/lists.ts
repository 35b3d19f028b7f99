import type { QZ_Project } from '../records/QZ_Project.ts';

/** The index of the first record whose field has that value, or -1. */
export function searchObjArray<Item, Key extends keyof Item>(items: readonly Item[], key: Key, value: Item[Key]): number {
  return items.findIndex((item) => item[key] === value);
}

/** The same over any list, without regard to letter case. */
export function searchObjArrayCollection<Key extends PropertyKey>(
  items: Iterable<{ readonly [Name in Key]: string | null }>,
  key: Key,
  value: string,
): number {
  const sought = value.toLowerCase();
  return [...items].findIndex((item) => item[key]?.toLowerCase() === sought);
}

/** The user ids of a project's people who are told of a new member, who hears of it in another way. */
export function getDashboardRTCCollabrators(
  newMember: string,
  { creator, collaborators }: Pick<QZ_Project, 'creator' | 'collaborators'>,
): string[] {
  const people = new Set([creator, ...(collaborators ?? []).map(({ userid }) => userid)]);
  people.delete(newMember);
  return [...people];
}
