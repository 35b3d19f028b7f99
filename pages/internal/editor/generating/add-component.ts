import { notice } from '#common/widgets/notice.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { AIToolsController, ComponentBuilder } from './AIToolsController.ts';
import { fillingOf, isFilled, notShown, notUsable } from './fill-component.ts';
import { editByAI } from './own-edits.ts';
import { roomFor } from './place-freely.ts';

/** Makes one component of the class `comp`, and hands it the envelope. One that is meant for something on the page goes there. */
export const addComponent: ComponentBuilder = async (tools, gdata, page) => {
  const component = await tools.editor.newComponent(gdata.comp ?? '');
  if (!component || !tools.editor.EDITOR) return [];
  if (!isFilled(component)) throw new Error(notShown);
  const fill = await fillingOf(component, gdata);
  await addFilled(tools, page, component, () => {
    if (!fill || fill() === false) notice(notUsable, { time: 6000 });
  });
  return [component];
};

/** Puts a new component where there is room for what `fill` gives it, as one undo step. */
export async function addFilled(tools: AIToolsController, page: QZ_Page, component: QZ_Component, fill: () => void): Promise<void> {
  const { editor } = tools;
  const room = await roomFor(editor, page, component);
  const add = () => {
    // Out of the way, until it has its content and so its size.
    component.moveBy(-1e6, -1e6);
    page.addComponent(component);
    fill();
    // Some find their size at the end of a step: what stands at the place would give way then.
    component.followEdit?.(new Set(['text']));
    const { x, y } = room(component.width, component.height);
    component.moveBy(x - component.x, y - component.y);
  };
  editByAI([component], add, { page });
  editor.addFont(component);
  tools.noteImportedComp(component);
  editor.saveUnasked();
}
