import { alert } from '#common/widgets/questions.ts';
import type { DrawnSheet } from '#contract/main/sheets.ts';

/** Whoever gets the file sees no difference between what is missing and what was never there: the user learns it before. */
export function tellMissing(drawn: readonly (Pick<DrawnSheet, 'isWhole'> & { readonly page: { readonly pageName: string } })[]): void {
  const names = drawn.flatMap(({ isWhole, page }) => (isWhole ? [] : `“${page.pageName}”`));
  if (names.length === 0) return;
  const remedy = qz_main.PUBLIC ? 'in this browser.' : 'in time. Export it again to have it whole.';
  const detail = `Not everything on ${names.join(', ')} could be drawn ${remedy}`;
  void alert('Something is missing', { detail });
}
