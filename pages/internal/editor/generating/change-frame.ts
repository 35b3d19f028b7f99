import type { EditorController } from '../canvas/EditorController.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { compactOf, type Layout } from '../model/compact-form.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { makeRoom } from './fill-frame.ts';
import { prepareLayout } from './place-layout.ts';

/** Says only what changes in a frame, by the ids of the page. Places are seen from the frame's content. */
export interface Changes extends Layout {
  readonly removed: readonly { readonly id: string }[];
}

export const isPart = (layout: Layout): layout is Changes => 'removed' in layout;

/** Changes what lies in a frame, as one undo step. All that the answer does not name stays as people have made it meanwhile. */
export async function changeFrame(
  editor: EditorController,
  page: QZ_Page,
  frame: Frame,
  { removed, title, ...layout }: Changes,
): Promise<readonly QZ_Component[]> {
  const there = (id: string | undefined) => (id ? page.getComponentByCID(id) : null);
  // Somebody may have deleted one meanwhile: it does not come back.
  const c = compactOf(layout).filter(({ id }) => !id || there(id));
  if (c.length === 0 && removed.length === 0 && !title) throw new Error('The AI has found nothing to change. Say it in other words.');
  const place = await prepareLayout(editor, { c });
  if (!editor.EDITOR || !frame.onPage) return [];
  const change = () => {
    for (const { id } of removed) {
      const component = there(id);
      if (!component) continue;
      page.removeComponent(component.eid);
      page.connections.removeLoose(component);
    }
    const known = new Map(c.flatMap(({ id }) => there(id) ?? []).map((component) => [component.cid, component]));
    const placed = place({ page, known, at: frame.getClipRect() });
    if (title) Object.assign(frame, { text: title });
    // What was added may lie below its foot.
    const children = [...frame.children, ...placed.filter(({ CONNECTOR }) => !CONNECTOR)];
    const size = children.length > 0 && frame.fittedSize?.(children);
    if (!size) return;
    makeRoom(page, frame, size, placed);
    frame.esize = size;
  };
  QZ_ChangeManager.edit([frame], change, { page });
  editor.addFonts(page);
  editor.resizePage();
  void editor.saveProject();
  return [frame];
}
