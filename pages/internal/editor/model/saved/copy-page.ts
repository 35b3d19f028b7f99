import type { QZ_Page } from '../QZ_Page.ts';
import { readCopy, writeCopy } from './copy-document.ts';

/** Resolves to a function that gives a page all components and groups of `source`, under new ids. */
export async function contentOf(source: QZ_Page): Promise<(page: QZ_Page) => void> {
  const { groups } = source.groupManager;
  const primary = groups.findIndex((group) => group.primary);
  const copy = await readCopy(writeCopy([...groups, ...source.childComponents], source));
  return (page) => {
    copy?.addTo(page, {});
    if (primary >= 0) page.groupManager.setPrimary(page.groupManager.groups[primary] ?? null);
  };
}

/** Its own size and background. */
export function lookOf({
  width,
  height,
  overrideSize,
  sizeType,
  autoResize,
  overrideBackground,
  backgroundColor,
}: QZ_Page): Partial<QZ_Page> {
  return { width, height, overrideSize, sizeType, autoResize, overrideBackground, backgroundColor };
}
