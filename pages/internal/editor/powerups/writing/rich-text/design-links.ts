import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { layerName } from '#editor/components/base/layers.ts';
import { isGroup } from '#editor/model/PropertyStore.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';

/** Goes to the component or group that a link of the form "@design/kind/id/page" names. */
export async function openDesignLink(editor: EditorController, url: string): Promise<void> {
  const [, kind, id = '', pageId = ''] = url.split('/');
  const page = QZ_PagePool.getPage(pageId);
  if (page && !(editor.VIEWER && page.navHide)) await editor.viewPage(page);
  const owners = editor.loadedPages.map((each) => (kind === 'Group' ? each.groupManager.getGroupByID(id) : each.getComponentByCID(id)));
  const [item] = owners.filter((owner) => owner);
  if (!item) return display_ActionIndicator('Component not found');
  editor.scrollToComponent(item);
  if (editor.isEditing && owners[0]) editor.selectItems([item]);
}

/** Has the user point to a component: its link, and how it is called. */
export async function pickDesignLink(editor: EditorController): Promise<{ href: string; name: string } | undefined> {
  const item = await editor.pickForDocument();
  if (!item) return undefined;
  return {
    href: `@design/${isGroup(item) ? `Group/${item.GROUPID}` : `${item.NAME}/${item.cid}`}/${editor.page?.eid}`,
    name: layerName(item),
  };
}
