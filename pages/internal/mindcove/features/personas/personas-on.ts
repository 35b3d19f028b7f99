/*
 * Finds the personas directly on a page by their NAME, or a single one by its `cid`; without a
 * page the list is empty.
 */
import type { QZ_AIConceptBuilder_ID } from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';

export const personasOn = (page: QZ_Page | null): readonly QZ_AIConceptBuilder_ID[] =>
  (page?.childComponents.data ?? []).filter((each): each is QZ_AIConceptBuilder_ID => each.NAME === 'QZ_AIConceptBuilder_ID');

export const personaOn = (page: QZ_Page | null, cid: string): QZ_AIConceptBuilder_ID | undefined =>
  personasOn(page).find((persona) => persona.cid === cid);
