import { giveWay } from '#common/utils/next-frame.ts';
import type { PageArea, Sheet, SheetGrowth } from '#contract/main/sheets.ts';
import { roomIsGiven } from '../../components/base/edit-letters.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { writeLibrary } from '../../model/saved/copy-document.ts';
import { formOf, writeAhead } from '../../model/saved/written-page.ts';
import type { EditorController } from '../EditorController.ts';
import { isDark } from '../view/ink.ts';
import { isOverlong } from './shorten.ts';

/** The distance around the content of a page that has no size, in page units. */
const margin = 40;

/** A page above its masters as it is now, saved or not. Rejects when one of them cannot be loaded. */
export async function pageSheet(
  editor: EditorController,
  page: QZ_Page,
): Promise<Required<Pick<Sheet, 'layers' | 'places' | 'area' | 'background' | 'isBoard' | 'isDarkBoard'>> & Pick<Sheet, 'growth'>> {
  const pages = [page, ...editor.mastersOf(page)].reverse();
  await Promise.all(pages.map((each) => editor.loadPage(each)));
  await roomIsGiven(pages.flatMap(({ childComponents }) => childComponents.data));
  await Promise.all(pages.map(writeAhead));
  const layers = pages.map(formOf);
  const background = backgroundOf(page);
  const isBoard = qz_main.IDEAMODE === true;
  const sheet = {
    layers,
    places: placesOn(...pages),
    area: pageArea(editor, page),
    growth: growthOf(editor, page),
    background,
    isBoard,
    isDarkBoard: isBoard && isDark(background),
  };
  // To send a full page takes a while by itself.
  await giveWay();
  return sheet;
}

/** Components and groups of a page on a transparent ground. */
export const itemsSheet = (items: readonly Owner[], page: QZ_Page): Sheet => ({
  layers: [writeLibrary(items, page)],
  places: placesOn(page),
});

const placesOn = (...pages: readonly QZ_Page[]): Record<string, unknown> =>
  Object.fromEntries(
    pages.flatMap(({ childComponents }) => childComponents.data.flatMap((each) => (each.getPlace ? [[each.cid, each.getPlace()]] : []))),
  );

/** The area of a loaded page that its picture shows: all of one that has a size, otherwise its content. */
export function pageArea(editor: EditorController, page: QZ_Page): PageArea {
  const { sizeType, origWidth, origHeight, autoResize } = sizeSettingsOf(page, editor.projectObj);
  const shown = [page, ...editor.mastersOf(page)].flatMap(({ childComponents }) => childComponents.data.filter(({ isShown }) => isShown));
  const { x, y, width, height } = boxAround(shown.map(outerBox));
  if (sizeType === 'sizeless' && shown.length === 0) return { x: 0, y: 0, width: 900, height: 600 };
  if (sizeType === 'sizeless') return { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin };
  if (qz_main.IDEAMODE) {
    // A board has no fixed top left corner: its size is counted from the corner of its content.
    const side = (own: number, needed: number) => (autoResize ? Math.max(own, needed) : own);
    return { x, y, width: side(origWidth, width), height: side(origHeight, height) };
  }
  if (!autoResize || shown.length === 0) return { x: 0, y: 0, width: origWidth, height: origHeight };
  return { x: 0, y: 0, width: Math.max(origWidth, x + width), height: Math.max(origHeight, y + height) };
}

/** How the page follows its content; nothing for one that has a height of its own. */
export function growthOf(editor: EditorController, page: QZ_Page): SheetGrowth | undefined {
  const { sizeType, origHeight, autoResize } = sizeSettingsOf(page, editor.projectObj);
  if (sizeType === 'sizeless') return { room: margin, least: 0 };
  return autoResize ? { room: 0, least: origHeight } : undefined;
}

/** The area with the height that it needs now that its components are drawn, and so much at most of what is overlong. */
export function grownArea(
  area: PageArea,
  components: readonly QZ_Component[],
  growth: SheetGrowth | undefined,
  beginning = Number.POSITIVE_INFINITY,
): PageArea {
  const shown = components.filter(({ isShown }) => isShown);
  if (!growth || shown.length === 0) return area;
  const ends = shown.map((each) => {
    const { y, height } = outerBox(each);
    return y + (isOverlong(each) ? Math.min(height, beginning) : height);
  });
  return { ...area, height: Math.max(growth.least, Math.max(...ends) + growth.room - area.y) };
}

/** The page's own colour, or that of the project. */
export const backgroundOf = ({ overrideBackground, backgroundColor }: QZ_Page): string =>
  (overrideBackground && backgroundColor) || qz_main.gridController?.backgroundColor || '#ffffff';
