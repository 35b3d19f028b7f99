import type { QZ_Page } from '../QZ_Page.ts';
import { readCopy, writeCopy } from './copy-document.ts';

/** Copies the content of a page. Resolves to a function that gives another page all its components and groups, under new ids. */
export async function contentOf(source: QZ_Page): Promise<(page: QZ_Page) => void> {
  const { groups } = source.groupManager;
  const primary = groups.findIndex((group) => group.primary);
  const copy = await readCopy(writeCopy([...groups, ...source.childComponents], source));
  return (page) => {
    copy?.addTo(page, {});
    if (primary >= 0) page.groupManager.setPrimary(page.groupManager.groups[primary] ?? null);
  };
}

/** The size and background of a page, as its copy takes them. */
export function pageLookOf({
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
