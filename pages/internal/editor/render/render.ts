import { type FontChoice, fontFamilyOf, loadFonts } from '#common/fonts/local-fonts.ts';
import { reportFault } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import type { PictureRequest } from '#contract/main/pictures.ts';
import { EditorController } from '../canvas/EditorController.ts';
import { contentBox } from '../canvas/view/canvas.ts';
import { isDark, lightenAllInk } from '../canvas/view/ink.ts';
import type { WritableEditor } from '../canvas/WritableEditor.ts';
import { whenGlyphsShow } from '../components/base/glyph.ts';
import { whenHandDrawn } from '../components/base/hand-drawn.ts';
import { QZ_Main } from '../main/QZ_Main.ts';
import { wireframing } from '../main/wireframing.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { ServiceStore } from '../store/ServiceStore.ts';

/** The style sheet has the same. */
const pictureSize = { width: 800, height: 500 };
const margin = 40;
/** How many times as high as wide a phone is at most. */
const longestScreen = 2.5;
/** Of something higher on a board the picture has the beginning. */
const highestThing = 5000;
const everywhere = { x: -1e7, y: -1e7, width: 2e7, height: 2e7 };

/** All of a page is in sight at the scale of its picture from the beginning, so that photos show by their smaller sizes. */
class PictureController extends EditorController {
  /** Of a long page the picture has only the beginning, which can be read. */
  override get isThumbnail(): boolean {
    return this.projectObj?.drawingType === 'mindcove';
  }

  override showNear(this: WritableEditor): void {
    if (!this.page || this.page.drawnArea) return;
    this.SCALE = Math.min(1, pictureSize.width / contentBox(this.page).width);
    for (const page of this.loadedPages) page.setDrawnArea(everywhere);
  }
}

/** Nobody sees this window. It draws saved pages and gives the service their pictures, until it is no longer needed. */
const request = await shell.nextPictureRequest();
if (request) {
  await takePictures(request).catch(reportFault);
  // The next project finds an empty page.
  location.reload();
} else {
  await shell.destroyWindow();
}

async function takePictures({ project, company, pages }: PictureRequest): Promise<void> {
  const user = await shell.signedInUser();
  // They may have signed out meanwhile.
  if (!user) return;
  QZ_UserSession.setUser(user as never);
  const main = Object.assign(new QZ_Main({ ...wireframing, Controller: PictureController }), { VIEWER: true, RENDER: true });
  globalThis.qz_main = main;
  const editor = main.editorController;
  document.body.append(editor.canvas.holder);
  const store = new ServiceStore(project, company);
  await editor.openProject(store);
  // This controller knows the colour of the pages.
  await editor.use('gridController');
  // This one knows the fonts that were uploaded.
  await editor.use('fontController');
  for (const eid of pages) {
    const page = QZ_PagePool.getPage(eid);
    const picture = page && (await takePicture(editor, page));
    if (picture) await store.savePicture(eid, picture);
  }
  await shell.reportPictures({ project, company, pages });
}

/** Nothing where an application of the page does not show in time: its last picture stays, if there is one. */
async function takePicture(editor: WritableEditor, page: QZ_Page): Promise<Uint8Array<ArrayBuffer> | undefined> {
  await editor.viewPage(page);
  editor.SCALE = scaleOf(editor.pageSize);
  editor.resizeEditor();
  if (editor.projectObj?.drawingType === 'mindcove') showAsBoard(editor, page);
  await loadFonts(page.childComponents.data.map((component) => fontFamilyOf(component as FontChoice)));
  await whenGlyphsShow();
  await whenHandDrawn();
  await editor.whenLoaded();
  const lacksFrame = page.childComponents.data.some((each) => Reflect.get(each, 'embedLoaded') === false);
  if (lacksFrame && (await hasPicture(page))) return undefined;
  // A picture that cannot be loaded is missing on the page too.
  await Promise.allSettled(Array.from(document.images, (image) => image.decode()));
  if (editor.canvas.holder.classList.contains('has-dark-board')) lightenAllInk(page.childComponents);
  await new Promise(requestAnimationFrame);
  // An application that has begun, and hangs since, counts as loaded after a while.
  const { bytes, isWhole } = await shell.takePicture(undefined, { left: 0, top: 0, ...pictureSize });
  return isWhole || !(await hasPicture(page)) ? bytes : undefined;
}

async function hasPicture({ thumbnailURL }: QZ_Page): Promise<boolean> {
  return (await fetchFromService(thumbnailURL).catch(() => null))?.ok === true;
}

/** A board has no sheet: its colour fills the picture, and what was drawn lies in the middle. */
function showAsBoard({ canvas: { holder, pages } }: EditorController, page: QZ_Page): void {
  const boxes = page.boxes.map(({ x, y, width, height }) => ({ x, y, width, height: height > highestThing ? width : height }));
  const { x, y, width, height } = contentBox({ boxes });
  const scale = Math.min(1, (pictureSize.width - 2 * margin) / width, (pictureSize.height - 2 * margin) / height);
  const [left, top] = [pictureSize.width / 2 - (x + width / 2) * scale, pictureSize.height / 2 - (y + height / 2) * scale];
  holder.classList.add('is-board');
  const color = pages.style.background || '#ffffff';
  holder.style.background = color;
  holder.classList.toggle('has-dark-board', isDark(color));
  Object.assign(pages.style, { scale: String(scale), translate: `${left}px ${top}px`, background: 'none' });
}

/** A screen shows as a whole, also that of a phone; of a longer page one sees how it begins. */
function scaleOf({ width, height }: { readonly width: number; readonly height: number }): number {
  const [widest, highest] = [pictureSize.width - 2 * margin, pictureSize.height - 2 * margin];
  const isScreen = height <= longestScreen * width;
  return Math.min(widest / width, isScreen ? highest / height : Math.max(highest / height, (0.4 * widest) / width));
}
