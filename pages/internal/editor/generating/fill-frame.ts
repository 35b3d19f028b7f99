import type { EditorController } from '../canvas/EditorController.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { compactOf, type Layout } from '../model/compact-form.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { aiTools } from './ai-tools.ts';
import { extentOf, roomFor } from './place-freely.ts';
import { prepareLayout } from './place-layout.ts';

interface Filling {
  /** Null for a new one. */
  readonly frame: Frame | null;
  readonly layout: Layout;
  readonly title: string;
  /** What lies in it already, by the ids of the layout. */
  readonly known?: ReadonlyMap<string, QZ_Component>;
  /** What goes unless the layout names it. */
  readonly goes?: readonly QZ_Component[];
  finish?(frame: Frame): void;
}

const margin = 30;

/** Puts a layout into a frame, which fits itself to it, as one undo step. A new frame goes where there is room. Answers the frame. */
export async function fillFrame(editor: EditorController, page: QZ_Page, filling: Filling): Promise<readonly QZ_Component[]> {
  const { layout, title, known, goes = [], finish } = filling;
  const [place, room] = await Promise.all([prepareLayout(editor, layout), roomFor(editor, page)]);
  const added = filling.frame ?? ((await editor.newComponent(qz_main.IDEAMODE ? 'QZ_Section' : 'QZ_DiagramFrame')) as Frame | null);
  if (!added || !editor.EDITOR || (filling.frame && !added.onPage)) return [];
  const extent = extentOf(layout);
  const fill = () => {
    const stays = new Set(compactOf(layout).map(({ id }) => known?.get(id ?? '')));
    for (const component of goes) {
      if (stays.has(component) || !component.onPage) continue;
      page.removeComponent(component.eid);
      page.connections.removeLoose(component);
    }
    const size = { width: extent.width + 2 * margin, height: extent.height + 2 * margin + added.headingHeight };
    if (!added.onPage) {
      const { x, y } = room(size.width, size.height);
      Object.assign(added, { esize: size });
      added.moveBy(x - added.x, y - added.y);
      page.addComponent(added);
      if (page.frames) page.place(added, page.frames.levelFor(added));
    }
    added.esize = size;
    if (title && 'text' in added) Object.assign(added, { text: title });
    place({ page, known, at: { x: added.x + margin - extent.x, y: added.y + added.headingHeight + margin - extent.y } });
    finish?.(added);
  };
  QZ_ChangeManager.edit([added], fill, { page });
  editor.addFonts(page);
  editor.resizePage();
  if (!filling.frame) (await aiTools(editor)).noteImportedComp(added);
  void editor.saveProject();
  return [added];
}
