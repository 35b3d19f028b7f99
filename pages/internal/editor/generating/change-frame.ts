import { nothingToChange } from '#contract/ai/nothing-to-change.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { Frame } from '../components/sections/Frame.ts';
import { makeRoom } from '../components/sections/make-room.ts';
import type { CompactLayout } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { type NamedChanges, namedOn } from './named-changes.ts';
import { editByAI } from './own-edits.ts';
import { prepareLayout } from './place-layout.ts';

/** Whether a layout only says what changes in a frame. */
export const isPart = (layout: CompactLayout): layout is NamedChanges => 'removed' in layout;

/** Changes what lies in a frame, as one undo step; places are seen from its content. What the answer does not name stays as people made it. */
export async function changeFrame(
  editor: EditorController,
  page: QZ_Page,
  frame: Frame,
  { title, ...changes }: NamedChanges,
): Promise<readonly QZ_Component[]> {
  const { c, remove } = namedOn(page, changes);
  if (c.length === 0 && changes.removed.length === 0 && !title) throw new Error(nothingToChange);
  const place = await prepareLayout(editor, { c });
  if (!editor.EDITOR || !frame.onPage) return [];
  const change = () => {
    const placed = place({ page, known: remove(), at: frame.getClipRect() });
    if (title) Object.assign(frame, { text: title });
    // What was added may lie below its foot.
    const children = [...frame.children, ...placed.filter(({ CONNECTOR }) => !CONNECTOR)];
    const size = children.length > 0 && frame.fittedSize?.(children);
    if (!size) return;
    makeRoom(page, frame, size, { own: placed });
    frame.esize = size;
  };
  editByAI([frame], change, { page });
  editor.addFonts(page);
  editor.resizePage();
  editor.saveUnasked();
  return [frame];
}
