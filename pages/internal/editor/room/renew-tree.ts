import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { OrderedList } from '../model/OrderedList.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';

/** Reads the project's own text anew. `follow` may change its list of pages before those that were here before come back with all they hold. */
export function renewTree(editor: EditorController, { title, data = '' }: Pick<QZ_Project, 'title' | 'data'>, follow = () => {}): void {
  const known = new Map(QZ_PagePool.getPages().data.map((page) => [page.eid, page]));
  QZ_PagePool.setPages(new OrderedList());
  editor.loadProjectXML(data);
  Object.assign(editor.projectObj ?? {}, { title, data });
  follow();
  const pages = QZ_PagePool.getPages().data.map((page) => {
    const { pageName, parentPage, masterPage, navHide, folder, updatedSymbols } = page;
    return Object.assign(known.get(page.eid) ?? page, { pageName, parentPage, masterPage, navHide, folder, updatedSymbols });
  });
  QZ_PagePool.setPages(new OrderedList(pages));
  QZ_PagePool.mapPages();
}
