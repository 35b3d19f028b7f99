import { display_ActionIndicator } from '#common/utils/notices.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { type DrawnSheet, isReadable } from '#contract/main/sheets.ts';
import { actionsOn, allActions, isChange } from '../../model/interactions.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

/** Tells the user what is missing from an export: whoever gets the file could not tell it from what was never there. */
export function tellMissing(drawn: readonly (Pick<DrawnSheet, 'isWhole'> & { readonly page: { readonly pageName: string } })[]): void {
  const names = drawn.flatMap(({ isWhole, page }) => (isWhole ? [] : `“${page.pageName}”`));
  if (names.length === 0) return;
  const remedy = qz_main.PUBLIC ? 'in this browser.' : 'in time. Export it again to have it whole.';
  const detail = `Not everything on ${names.join(', ')} could be drawn ${remedy}`;
  void alert('Something is missing', { detail });
}

/** Tells the user which pages are so large that nobody can read them in one picture, or that it only has the beginning of something. */
export function tellUnreadable(
  drawn: readonly (Pick<DrawnSheet, 'width' | 'height' | 'isBegun'> & { readonly page: { readonly pageName: string } })[],
): void {
  const told = (pages: typeof drawn, words: string) =>
    pages.length > 0 ? `${pages.map(({ page }) => `“${page.pageName}”`).join(', ')}: ${words}` : [];
  const all = [
    told(
      drawn.filter((each) => !isReadable(each)),
      'too large to be read in a picture. A PDF can be enlarged.',
    ),
    told(
      drawn.filter(({ isBegun }) => isBegun),
      'too long for a picture, which only has the beginning. A PDF has all of it.',
    ),
  ].flat();
  if (all.length > 0) notice(all.join(' '), { time: 10_000 });
}

/** Tells the user which interactions of the pages are missing from an export: only links work there, or whatever a click does. */
export function tellPlayedOnly(pages: readonly QZ_Page[], hasClicks = false): void {
  const actionsOf = (owner: Owner) => (hasClicks ? actionsOn(owner, 'qz_event_mousehover', 'qz_event_mouseout') : allActions(owner));
  const isPlayedOnly = ({ childComponents, groupManager }: QZ_Page) =>
    [...childComponents, ...groupManager.groups].flatMap(actionsOf).some(isChange);
  const names = pages.filter(isPlayedOnly).map(({ pageName }) => `“${pageName}”`);
  const what = hasClicks ? 'What changes under the pointer' : 'What is shown, hidden or replaced by a click';
  if (names.length > 0) display_ActionIndicator(`${what} on ${names.join(', ')} works in the prototype only`, 8000);
}
