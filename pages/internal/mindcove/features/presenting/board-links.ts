import type { Box } from '#common/utils/geometry.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { layerName } from '#editor/components/base/layers.ts';
import { type Action, actionsOf } from '#editor/model/interactions.ts';
import { isGroup, isPresent, type Owner } from '#editor/model/PropertyStore.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';

/** The action of a click on an item. Links to pages come with what was drawn in a wireframe. */
export const linkOf = (owner: Owner): Action | undefined =>
  actionsOf({ owner }, 'qz_event_mouseclick').find(({ type }) => ['weblink', 'complink', 'pagelink'].includes(type));

/** The id by which an internal link names an item. */
export const linkIdOf = (owner: Owner): string => (isGroup(owner) ? owner.GROUPID : owner.cid);

export function findLinked(editor: EditorController, id = ''): Owner | null {
  const found = editor.getComponentByLid(id) ?? editor.getLoadedGroupByID(id);
  return found && isPresent(found) ? found : null;
}

/** The sides of one box on which another one lies. */
export function getRelativeDirection(source: Readonly<Box>, target: Readonly<Box>) {
  return {
    isRight: target.x >= source.x + source.width,
    isLeft: target.x + target.width <= source.x,
    isBottom: target.y >= source.y + source.height,
    isTop: target.y + target.height <= source.y,
  };
}

export type LinkDirection = keyof ReturnType<typeof getRelativeDirection>;

/** The target of a link in words. */
export function linkName(editor: EditorController, { type, weburl, compid, pageid = '' }: Action): string {
  if (type === 'weblink') return String(weburl);
  if (type === 'pagelink') return QZ_PagePool.getPage(pageid)?.pageName ?? 'Not Found';
  const target = findLinked(editor, compid);
  return target ? layerName(target) : 'Not Found';
}
