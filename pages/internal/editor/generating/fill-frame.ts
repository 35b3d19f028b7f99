import type { Box } from '../../common/utils/geometry.ts';
import { boxAround } from '../../stage/boxes.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { compactOf, type Layout } from '../model/compact-form.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { aiTools } from './ai-tools.ts';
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
  const [place, list] = await Promise.all([prepareLayout(editor, layout), editor.use('componentList')]);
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
      const { offsetXPos, offsetYPos } = (page === editor.page && list?.getFinalOffsets(size.width, size.height)) || besideAll(page);
      Object.assign(added, { esize: size });
      added.moveBy(Math.round(offsetXPos) - added.x, Math.round(offsetYPos) - added.y);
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

/** The room that a layout takes. Connectors find their way within it. */
function extentOf(layout: Layout): Box {
  const boxes = compactOf(layout).filter(({ from, to }) => !(from && to));
  return boxAround(
    boxes.map(({ x, y, w: width, h: height }) => ({ x: Number(x), y: Number(y), width: Number(width), height: Number(height) })),
  );
}

function besideAll({ childComponents }: QZ_Page): { offsetXPos: number; offsetYPos: number } {
  const { x, y, width } = boxAround([{ x: 0, y: 50, width: 0, height: 0 }, ...childComponents]);
  return { offsetXPos: x + width + 50, offsetYPos: y };
}
