import { QZ_PackManager, QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_CustomFont } from '#common/records/fonts.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import { boxAround } from '../../model/box-around.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { sizeSettingsOf } from '../../model/page-size.ts';
import { readCopy } from '../../model/saved/copy-document.ts';
import type { EditorController } from '../EditorController.ts';
import { bringsRecordings, recordedComments, takeCopiedFiles } from './copied-files.ts';

// Components that come from the service: from the store, a pack or another project. Without a point they go where there is room.

export function loadDBComponent(editor: EditorController, type: string, at?: Point): Promise<Owner[]> {
  return fetchAndAdd(editor, type, at, async () => {
    const cached = editor.cachedDBComponents.get(type);
    if (cached) return cached;
    return QZ_WireframeStoreManager.loadDBComponent(type, targetOf(editor), qz_main.FILEMODE ?? false);
  });
}

export const loadPackComponent = (editor: EditorController, type: string, packid: string, at: Point): Promise<Owner[]> =>
  fetchAndAdd(editor, null, at, () => QZ_PackManager.loadPackComponent(type, packid, targetOf(editor)));

export async function addDBComponent2Page(
  editor: EditorController,
  type: string | null,
  record: DBComponentRecord,
  at?: Point,
  hasGoneOn = editor.editManager.watchUser(),
): Promise<Owner[]> {
  const { page } = editor;
  await takeAssets(editor, record);
  const mayAddPages = !qz_main.IDEAMODE && editor.rights.mayChangeSiteMap;
  const { id, name, data, screens } = record;
  if (screens && mayAddPages) {
    await (await editor.use('pageController'))?.addScreens(screens);
    return [];
  }
  if (type && !screens) editor.cachedDBComponents.set(type, { id, name, data });
  const copy = await readCopy(data);
  if (!copy) throw new Error('What is stored of it cannot be read.');
  const box = boxAround(copy.createComponents());
  if (type && mayAddPages && isLargerThanPage(editor, box)) {
    const [width, height] = [box.x + box.width, box.y + box.height].map(Math.ceil) as [number, number];
    await (await editor.use('pageController'))?.addScreens([{ name: name || 'New page', width, height, data }]);
    return [];
  }
  // On a full page each of these steps takes the browser a while.
  await giveWay();
  const place = await placeFor(editor, box, at);
  await giveWay();
  if (page !== editor.page) return [];
  // The notes of a board are for moving one by one.
  const group = qz_main.IDEAMODE ? {} : { groupname: record.name };
  return editor.editManager.addCopies(copy, [{ dx: place.x - box.x, dy: place.y - box.y }], { ...group, isAside: hasGoneOn() });
}

/**
 * Fetches the files of a copy before a paste; answers the copy as this project needs it. Without its files the components are pasted all
 * the same, and where the user may not add pictures, their places are empty.
 */
export async function fetchCopiedAssets(editor: EditorController, copy: string): Promise<string> {
  let data = copy;
  const isRecorded = qz_main.FILEMODE && recordedComments(copy).length > 0;
  try {
    data = await takeCopiedFiles(editor, copy);
    const isConnected = QZ_UserSession.isSignedIn() && !qz_main.OFFLINE;
    if (isRecorded && !isConnected && !(await bringsRecordings(copy))) throw new Error('Only the service has them.');
    if (isConnected) await takeFromService(editor, copy);
  } catch {
    void import('./later-recordings.ts').then(({ bringLater }) => bringLater(editor, copy)).catch(reportError);
    // `mayUpload` tells the user why.
    if ((await editor.use('imageController'))?.mayUpload() === false) return data.replaceAll(drawnPicture, '$1');
    display_ActionIndicator(`The ${isRecorded ? 'recordings and other files' : 'pictures and fonts'} of the copy could not be fetched`);
  }
  return data;
}

/** The files of a copy that the service has. */
export async function takeFromService(editor: EditorController, copy: string): Promise<void> {
  await takeAssets(editor, await QZ_WireframeStoreManager.loadCopiedComponents(QZ_UserSession.getUser(), copy, targetOf(editor)));
}

/** A picture in the URI-encoded document of a power-up. */
const drawnPicture = /(%22src%22%3A%22)(?:(?!%22)[^<])+/g;

const targetOf = ({ projectObj }: EditorController) => (qz_main.FILEMODE ? null : { id: projectObj?.id ?? null });

async function fetchAndAdd(
  editor: EditorController,
  type: string | null,
  at: Point | undefined,
  ask: () => Promise<DBComponentRecord | null>,
): Promise<Owner[]> {
  const { page, canvas, SCALE } = editor;
  const hasGoneOn = editor.editManager.watchUser();
  const placeholder = Object.assign(document.createElement('i'), { className: 'qz-spinner' });
  if (at) canvas.area.append(Object.assign(placeholder, { style: `position: absolute; left: ${at.x * SCALE}px; top: ${at.y * SCALE}px` }));
  try {
    const record = await ask();
    if (!record) throw new Error('It has been deleted.');
    // `mayUpload` tells the user why.
    const isEmptied = record.lacksPictures && (await editor.use('imageController'))?.mayUpload() === false;
    const allowed = isEmptied ? { ...record, data: record.data.replaceAll(drawnPicture, '$1') } : record;
    return page === editor.page ? await addDBComponent2Page(editor, isEmptied ? null : type, allowed, at, hasGoneOn) : [];
  } catch (error) {
    display_ActionIndicator(`This could not be added. ${problemText(error)}`, 5000);
    return [];
  } finally {
    placeholder.remove();
  }
}

/** The page keeps its size: part of such a template would show to nobody who only looks, nor in any export. */
function isLargerThanPage({ page, projectObj }: EditorController, { width, height }: Box): boolean {
  const { sizeType, origWidth, origHeight, autoResize } = sizeSettingsOf(page, projectObj);
  return sizeType !== 'sizeless' && !autoResize && (width > origWidth || height > origHeight);
}

/** Finds the place for what is pasted: what fits on a page of a fixed size lies within it. */
async function placeFor(editor: EditorController, { x, y, width, height }: Box, at?: Point): Promise<Point> {
  const { page, projectObj } = editor;
  const { sizeType, origWidth, origHeight } = sizeSettingsOf(page, projectObj);
  const fits = !qz_main.IDEAMODE && sizeType !== 'sizeless' && width <= origWidth && height <= origHeight;
  const within = (place: Point) =>
    fits ? { x: Math.max(0, Math.min(place.x, origWidth - width)), y: Math.max(0, Math.min(place.y, origHeight - height)) } : place;
  if (at) return within(at);
  // On an empty page the components keep the places that they were made with.
  if (!qz_main.IDEAMODE && page?.childComponents.data.length === 0) return within({ x: Math.max(0, x), y: Math.max(0, y) });
  const palette = await editor.use('componentList');
  const start = palette?.getInitOffsets() ?? { offsetXPos: 0, offsetYPos: 0 };
  const room = fits ? (palette?.findAvailableViewportSpace(start, width, height) ?? start) : palette?.getFinalOffsets(width, height);
  return within({ x: room?.offsetXPos ?? 0, y: room?.offsetYPos ?? 0 });
}

async function takeAssets(editor: EditorController, record: DBComponentRecord): Promise<void> {
  const { images = [], customFonts = [] } = record;
  await editor.store?.files.take?.(record);
  for (const { url, ...stored } of customFonts) {
    const font = Object.assign(new QZ_CustomFont(), stored);
    (await editor.use('fontController'))?.addCustomFontHandler(font);
    qz_main.rtc?.customFontSync('addcustomfont', font, true);
  }
  if (images.length === 0) return;
  void qz_main.imageController?.refresh();
  qz_main.rtc?.imageSync('refreshImageListing');
}
