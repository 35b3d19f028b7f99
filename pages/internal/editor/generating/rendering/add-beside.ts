import type { Box } from '#common/utils/geometry.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { freeSpotBeside } from '../../components/sections/designs/free-spot.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';

interface Origin {
  readonly component: QZ_Component;
  /** The page on which it was when the work began. */
  readonly before: QZ_Page | null;
  readonly box: Readonly<Box>;
}

/**
 * Puts a new component beside the one that it was made of. A co-editor may have deleted that meanwhile, and even its page: the new one comes
 * to where it would have come. Nothing where the user may not edit any more.
 */
export async function addBeside(
  editor: EditorController,
  type: string,
  values: { readonly esize: Pick<Box, 'width' | 'height'> },
  { component, before, box }: Origin,
): Promise<QZ_Component | null> {
  const added = await editor.newComponent(type);
  const page = before && QZ_PagePool.getPages().data.includes(before) ? before : editor.page;
  if (!added || !page || !editor.EDITOR) return null;
  const others = page.childComponents.data.filter((other) => other !== component && !other.CONNECTOR);
  const { x, y } = freeSpotBeside(box, values.esize, others);
  const add = () => {
    Object.assign(added, values);
    added.moveBy(x - added.x, y - added.y);
    page.addComponent(added);
  };
  QZ_ChangeManager.edit([added], add, { page });
  editor.resizePage();
  if (page === editor.page) editor.scrollToComponent(added);
  return added;
}
