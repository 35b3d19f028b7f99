import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import type { DrawnSheet } from '#contract/main/sheets.ts';
import { allActions } from '../../model/interactions.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** Tells the user what is missing from an export: whoever gets the file could not tell it from what was never there. */
export function tellMissing(drawn: readonly (Pick<DrawnSheet, 'isWhole'> & { readonly page: { readonly pageName: string } })[]): void {
  const names = drawn.flatMap(({ isWhole, page }) => (isWhole ? [] : `“${page.pageName}”`));
  if (names.length === 0) return;
  const remedy = qz_main.PUBLIC ? 'in this browser.' : 'in time. Export it again to have it whole.';
  const detail = `Not everything on ${names.join(', ')} could be drawn ${remedy}`;
  void alert('Something is missing', { detail });
}

/** Tells the user which interactions of the pages are missing from an export: only links work there. */
export function tellPlayedOnly(pages: readonly QZ_Page[]): void {
  const isPlayedOnly = ({ childComponents, groupManager }: QZ_Page) =>
    [...childComponents, ...groupManager.groups].flatMap(allActions).some(({ type }) => /^(?:show|hide|toggle|replace)comp$/.test(type));
  const names = pages.filter(isPlayedOnly).map(({ pageName }) => `“${pageName}”`);
  if (names.length > 0)
    display_ActionIndicator(`What is shown, hidden or replaced by a click on ${names.join(', ')} works in the prototype only`, 8000);
}
