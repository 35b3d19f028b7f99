import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { QZ_PagePool } from '../QZ_PagePool.ts';
import { placing } from '../saved/component-element.ts';
import { QZ_PositionUndo } from './QZ_PositionUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Changes a page for everybody, without a step there. */
type Change = (page: QZ_Page, work: () => void) => void;

/** The threads that were taken from where they had been pasted, by their `cid`. */
const taken = new Map<string, { readonly from: QZ_Page; readonly thread: QZ_Component }>();

/**
 * What was said is one conversation. When a replay brings it back to a page, it leaves the one to which it was pasted meanwhile; when that is
 * replayed again, it goes back there. All that was said in between comes along.
 */
export function keepThreadsOnce(page: QZ_Page, done: readonly QZ_UndoDAO[], change: Change): void {
  for (const entry of done) {
    if (!(entry instanceof QZ_PositionUndo) || !entry.obj.tip) continue;
    const thread = page.getComponentByCID(entry.obj.cid);
    if (thread && entry.index === -1) takeFromOthers(page, thread, change);
    else if (!thread) giveBack(entry.obj, change);
  }
}

function takeFromOthers(page: QZ_Page, thread: QZ_Component, change: Change): void {
  for (const from of QZ_PagePool.getPages()) {
    const other = from === page ? null : from.getComponentByCID(thread.cid);
    if (!other) continue;
    change(page, () => takeWords(thread, other));
    change(from, () => from.place(other, -1));
    taken.set(thread.cid, { from, thread: other });
  }
}

function giveBack(gone: QZ_Component, change: Change): void {
  const { from, thread } = taken.get(gone.cid) ?? {};
  taken.delete(gone.cid);
  if (!from?.loaded || !thread || !QZ_PagePool.getPage(from.eid) || from.getComponentByCID(gone.cid)) return;
  change(from, () => {
    from.place(thread, from.childComponents.size());
    takeWords(thread, gone);
  });
}

function takeWords(thread: QZ_Component, { e2xml }: QZ_Component): void {
  for (const [name, value] of Object.entries(e2xml.settings.properties)) if (!placing.has(name)) thread.e2xml.write(name, value);
}
