/*
 * Reads and rewrites the text of the cell that has the focus. Both directions start from one
 * lookup on the focused element, which finds a cell only in a section of type text; elsewhere
 * copying gives an empty list and writing changes nothing. Copied markup travels in the fields of
 * the item beside its plain text, so its formats can be pasted too.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import { allItems } from '#common/utils/pasted-items.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { cellMarkup } from '#contract/powerups/journey.ts';
import type { CopiedItem } from '../base/copied-items.ts';
import { journeyPlaceOf } from './places.ts';
import type { QZ_CustomerJourney_ID } from './QZ_CustomerJourney_ID.ts';

/** The text of the cell that has the keys, for the clipboard. */
export function copyCell(map: QZ_CustomerJourney_ID): readonly CopiedItem[] {
  const { markup = '' } = textCell(map) ?? {};
  const text = plainWords(markup);
  return text ? [{ text, fields: { markup }, items: [] }] : [];
}

/** Changes the text of that cell. */
export function writeCell(map: QZ_CustomerJourney_ID, write: (markup: string) => string): void {
  const cell = textCell(map);
  if (!cell) return;
  const { markup, ...place } = cell;
  map.change('setcell', { ...place, cell: { content: encodeURIComponent(write(markup)) } });
}

/** Each item is a paragraph, unless it comes from such a cell. */
export const markupOf = (items: readonly CopiedItem[]): string =>
  allItems(items)
    .map(({ text, fields }) => String(fields?.markup ?? `<p>${htmlEncode(text)}</p>`))
    .join('');

/**
 * The document of the map is renamed here, so that `document` in the body still means the page
 * with its focus.
 */
function textCell({ document: journey }: QZ_CustomerJourney_ID) {
  const place = journeyPlaceOf(document.activeElement);
  if (place?.kind !== 'cell') return undefined;
  const { sectionId, stageId } = place;
  const section = journey?.sections.find(({ id }) => id === sectionId);
  return section?.type === 'text' ? { sectionId, stageId, markup: cellMarkup(section.items[stageId]) } : undefined;
}
