import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_ComponentItem } from '#editor/components/base/family.ts';
import { catalogue } from '#editor/features/palette/catalogue.ts';
import { searchItems } from '#editor/features/palette/search-items.ts';

/** The ending of the user names of our own staff, a setting of the deployment. */
const staffSuffix: string = import.meta.env.VITE_STAFF_SUFFIX ?? '';

/** What a board needs most stands before the controls of a wireframe. */
const first = ['Annotations', 'Text and shapes', 'Lines and arrows', 'Planning'];

/** The groups of the catalogue, in the order of a board. */
export const groupNames: readonly string[] = [...new Set([...first, ...Object.keys(catalogue)])];

/** Every kind that a board can hold. Each has the name of its group among its tags. */
export const boardComponentRegistry: readonly QZ_ComponentItem[] = groupNames.flatMap((name) =>
  (catalogue[name] ?? []).map((item) => ({ ...item, tags: [name, ...(item.tags ?? [])] })),
);

/** The components that this window offers, with a tag or of all kinds. */
export function offeredComps(tag?: string): QZ_ComponentItem[] {
  return boardComponentRegistry.filter((item) => (!tag || item.tags?.includes(tag)) && !skipComp(item));
}

/** The best match first. A user who looks for a calendar on a board means one for events, and not the picture of a control. */
export function searchComps(text: string): QZ_ComponentItem[] {
  const found = searchItems(text, offeredComps());
  return [...new Set(found.flatMap((item) => [found.find(({ n }) => n === item.draws) ?? item, item]))];
}

export function skipComp({ o: isOnlineOnly, staff }: QZ_ComponentItem, suffix = staffSuffix): boolean {
  if (isOnlineOnly && (qz_main.FILEMODE || ['jira', 'confluence'].includes(qz_main.INTEGRATION_TYPE ?? ''))) return true;
  return Boolean(staff) && !(suffix && QZ_UserSession.getUser().username.toLowerCase().includes(suffix.toLowerCase()));
}
