import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import { type Builder, notShown } from './AIToolsController.ts';
import { isFilled, tellLack } from './fill-component.ts';

/** Between what is on a page and what is put beside it. */
const gap = 50;

/** Makes one component of the class `comp`, and hands it the envelope. */
export const addComponent: Builder = async (tools, gdata, page) => {
  const { editor } = tools;
  const [list, component] = await Promise.all([editor.use('componentList'), editor.newComponent(gdata.comp ?? '')]);
  if (!component || !editor.EDITOR) return [];
  if (!isFilled(component)) throw new Error(notShown);
  const fill = component.prepareAnswer ? await component.prepareAnswer(gdata) : () => component.sendGenText(gdata, true);
  const others = page.childComponents.data.filter(({ CONNECTOR }) => !CONNECTOR);
  const add = () => {
    // Out of the way, until it has its content and so its size.
    component.moveBy(-1e6, -1e6);
    page.addComponent(component);
    fill?.();
    const { width, height } = component;
    const free = page === editor.page ? list?.getFinalOffsets(width, height) : undefined;
    const x = free?.offsetXPos ?? Math.max(0, ...others.map((other) => other.x + other.width)) + gap;
    const y = free?.offsetYPos ?? Math.min(...(others.length > 0 ? others : [{ y: gap }]).map((other) => other.y));
    component.moveBy(x - component.x, y - component.y);
  };
  QZ_ChangeManager.edit([component], add, { page });
  editor.addFont(component);
  tools.noteImportedComp(component);
  tellLack(gdata);
  void editor.saveProject();
  return [component];
};
