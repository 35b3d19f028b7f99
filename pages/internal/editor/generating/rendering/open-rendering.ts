import type { EditorController } from '../../canvas/EditorController.ts';
import type { Renderable } from '../../components/base/rendering.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { RenderDialog } from './RenderDialog.ts';
import { takeSnapshot } from './take-snapshot.ts';

/** Lets the user have a finished picture made of a component, which can be put beside it. */
export async function openRendering(editor: EditorController, component: Renderable, models: readonly string[]): Promise<void> {
  const snapshot = takeSnapshot(editor, component);
  const place = async ({ imageID, width, height }: { imageID: string; width: number; height: number }) => {
    const picture = await editor.newComponent('QZ_ImageComp');
    const { onPage: page } = component;
    if (!picture || !page || !editor.EDITOR) return;
    const shown = component.getClipRect();
    const natural = { width: width || shown.width, height: height || shown.height };
    const esize = { width: Math.round(shown.width), height: Math.round((shown.width * natural.height) / natural.width) };
    const { x, y } = component.freeSpotBeside?.(esize) ?? { x: component.x + component.width + 80, y: component.y };
    const top = y + shown.y - component.y;
    const add = () => {
      Object.assign(picture, { imageID, esize, originalEsize: natural, text: '' });
      picture.moveBy(x - picture.x, top - picture.y);
      page.addComponent(picture);
    };
    QZ_ChangeManager.edit([picture], add, { page });
    editor.resizePage();
    if (page === editor.page) editor.scrollToComponent(picture);
  };
  await new RenderDialog({ component, models, snapshot, place }).open();
}
