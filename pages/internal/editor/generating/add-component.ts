import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { type Builder, notShown } from './AIToolsController.ts';
import { isFilled, tellLack } from './fill-component.ts';
import { roomFor } from './place-freely.ts';

/** Makes one component of the class `comp`, and hands it the envelope. */
export const addComponent: Builder = async (tools, gdata, page) => {
  const { editor } = tools;
  const component = await editor.newComponent(gdata.comp ?? '');
  if (!component || !editor.EDITOR) return [];
  if (!isFilled(component)) throw new Error(notShown);
  const fill = component.prepareAnswer ? await component.prepareAnswer(gdata) : () => component.sendGenText(gdata, true);
  const room = await roomFor(editor, page, component);
  const add = () => {
    // Out of the way, until it has its content and so its size.
    component.moveBy(-1e6, -1e6);
    page.addComponent(component);
    fill?.();
    const { x, y } = room(component.width, component.height);
    component.moveBy(x - component.x, y - component.y);
  };
  QZ_ChangeManager.edit([component], add, { page });
  editor.addFont(component);
  tools.noteImportedComp(component);
  tellLack(gdata);
  void editor.saveProject();
  return [component];
};
