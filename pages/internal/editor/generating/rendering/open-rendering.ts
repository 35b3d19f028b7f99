import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Renderable } from '../../components/base/rendering.ts';
import { freeSpotBeside } from '../../components/sections/designs/free-spot.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { RenderDialog } from './RenderDialog.ts';
import { takeSnapshot } from './take-snapshot.ts';

/** Lets the user have a finished picture made of a component, which can be put beside it. */
export async function openRendering(editor: EditorController, component: Renderable, models: readonly string[]): Promise<void> {
  const { onPage: page } = component;
  const place = (picture: Rendered) => putBeside(editor, component, page, picture);
  const retake = (showLabels: boolean) => takeSnapshot(editor, component, showLabels);
  await new RenderDialog({ component, models, snapshot: retake(component.lastRenderOpts?.showLabels === true), retake, place }).open();
}

interface Rendered {
  readonly imageID: string;
  readonly width: number;
  readonly height: number;
}

/** A co-editor may have deleted the component meanwhile, and even its page: the picture comes to where it would have come. */
export async function putBeside(
  editor: EditorController,
  component: Renderable,
  before: QZ_Page | null,
  { imageID, width, height }: Rendered,
): Promise<void> {
  const picture = await editor.newComponent('QZ_ImageComp');
  const page = before && QZ_PagePool.getPages().data.includes(before) ? before : editor.page;
  if (!editor.EDITOR) display_ActionIndicator('You can only look at this project now. The picture is in its library.', 6000);
  if (!picture || !page || !editor.EDITOR) return;
  const shown = component.getClipRect();
  const natural = { width: width || shown.width, height: height || shown.height };
  const esize = { width: Math.round(shown.width), height: Math.round((shown.width * natural.height) / natural.width) };
  const others = page.childComponents.data.filter((other) => other !== component && !other.CONNECTOR);
  const { x, y } = freeSpotBeside({ ...shown, x: component.x, width: component.width }, esize, others);
  const add = () => {
    Object.assign(picture, { imageID, esize, originalEsize: natural, text: '' });
    picture.moveBy(x - picture.x, y - picture.y);
    page.addComponent(picture);
  };
  QZ_ChangeManager.edit([picture], add, { page });
  editor.resizePage();
  if (page === editor.page) editor.scrollToComponent(picture);
}
