import type { EditFields } from '#contract/rooms/edits.ts';
import { attributesOf, parseMarkup, writeAttributes } from './markup.ts';

/** The section of the project XML with the personas that have no place on the board. */
export const sidebarSection = 'sidebar-conceptbuilders';

/** What is kept of each, in this order. */
const fields = [
  'cid',
  'eid',
  'conceptBuilderId',
  'characterName',
  'characterRole',
  'characterBio',
  'systemPrompt',
  'category',
  'titleIcon',
  'profileImageUrl',
  'starterQuestions',
  'memoryEnabled',
  'sharedMemory',
  'modelType',
  'textModelType',
  'imageModelType',
  'audioModelType',
  'videoModelType',
  'threeDModelType',
  'showModelSelect',
  'ownerUserId',
  'ownerCid',
  'lastGeneratedCid',
  'fontSize',
] as const;

/** A saved persona of the sidebar, in which all fields are texts. */
export type SidebarRecord = { readonly cid: string } & { readonly [Field in (typeof fields)[number]]?: string };

/** Reads the personas of the sidebar. One without a `cid` is left out. */
export function readSidebarPersonas(xml = ''): SidebarRecord[] {
  return [...parseMarkup(xml).querySelectorAll('cb')].flatMap((element) => {
    const saved = attributesOf(element);
    const record = Object.fromEntries(fields.map((name) => [name, saved[name.toLowerCase()] ?? '']));
    return record.cid ? [record as SidebarRecord] : [];
  });
}

/** Writes the personas of the sidebar; empty without any. */
export function writeSidebarPersonas(records: readonly SidebarRecord[]): string {
  if (records.length === 0) return '';
  const written = records.map(
    (record) => `<cb${writeAttributes(Object.fromEntries(fields.map((name) => [name, record[name] ?? ''])))}></cb>`,
  );
  return `<${sidebarSection}>${written.join('')}</${sidebarSection}>`;
}

/**
 * The section after a change of one persona. A record with an `eid` is whole and may be new; any other only says what has changed, and
 * brings nobody back who was deleted meanwhile.
 */
export function changeSidebarPersonas(xml: string | undefined, { op, record }: EditFields['sidebarConceptBuilder']): string {
  const records = readSidebarPersonas(xml);
  const index = records.findIndex(({ cid }) => cid === record.cid);
  const known = records[index];
  if (op === 'delete') return writeSidebarPersonas(records.filter((each) => each !== known));
  if (known) records[index] = { ...known, ...record };
  else if (record.eid) records.push(record);
  return writeSidebarPersonas(records);
}

/**
 * The section once the service has heard of a new persona: all windows have them in that order. What was written in it since stays, and
 * one that was deleted since does not come back.
 */
export function putSidebarPersonaLast(xml: string | undefined, cid: string): string {
  const records = readSidebarPersonas(xml);
  return writeSidebarPersonas([...records.filter((each) => each.cid !== cid), ...records.filter((each) => each.cid === cid)]);
}
