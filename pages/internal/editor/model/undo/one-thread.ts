import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { QZ_PagePool } from '../QZ_PagePool.ts';
import { placing } from '../saved/component-element.ts';
import { services } from '../services.ts';
import { entriesIn } from './QZ_MetaUndo.ts';
import { QZ_PositionUndo } from './QZ_PositionUndo.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Changes a page for everybody, without a step there. */
type Change = (page: QZ_Page, work: () => void) => void;

interface Taken {
  readonly from: QZ_Page;
  readonly thread: QZ_Component;
}

/** The threads that were taken from where they had been pasted, by their `cid`. */
const taken = new Map<string, Taken>();

/** For threads that a step has brought back where none stood: where the last was said. */
const lastWords = new WeakMap<QZ_Component, QZ_Component>();

/**
 * What was said is one conversation. When a replay brings it back to a page, it leaves the one to which it was pasted meanwhile; when that is
 * replayed again, it goes back there. All that was said in between comes along. From a page that this window does not have it cannot be taken:
 * there it stays. Another project may keep it, too: who reads it here may not read it there.
 */
export function keepThreadsOnce(page: QZ_Page, done: readonly QZ_UndoDAO[], change: Change): void {
  const alone: string[] = [];
  for (const entry of done) {
    if (!(entry instanceof QZ_PositionUndo) || !entry.obj.tip) continue;
    const thread = page.getComponentByCID(entry.obj.cid);
    if (thread && entry.index === -1) {
      if (!takeFromOthers(page, thread, change)) alone.push(thread.cid);
    } else if (!thread) giveBack(entry.obj, change);
  }
  if (alone.length > 0) leaveStanding(page, alone, change).catch(reportError);
}

async function leaveStanding(page: QZ_Page, cids: string[], change: Change): Promise<void> {
  const standing = await services().editorController?.findStandingThreads?.(cids);
  const threads = cids.flatMap((cid) => (standing?.has(cid) && page.loaded && page.getComponentByCID(cid)) || []);
  if (threads.length === 0) return;
  change(page, () => {
    for (const thread of threads) page.place(thread, -1);
  });
  display_ActionIndicator('What was said about this is on another page now');
}

/**
 * When the paste of a thread is undone that was taken from there before, the thread goes back there no more, until the paste is redone. What
 * this returns belongs to the step that replays this one again.
 */
export function releaseThreads(page: QZ_Page, replayed: QZ_UndoDAO): QZ_UndoDAO[] {
  return entriesIn(replayed).flatMap((entry) => {
    if (entry instanceof ReleasedThread) return entry.isBack ? [] : new QZ_PositionUndo(entry.released.thread, -1, true);
    if (!(entry instanceof QZ_PositionUndo) || !entry.obj.tip || entry.index !== -1) return [];
    const known = taken.get(entry.obj.cid);
    if (known?.from !== page) return [];
    taken.delete(entry.obj.cid);
    return new ReleasedThread(known, standingBeside(page, entry.obj.cid)[0]?.thread);
  });
}

/** Brings a thread back with its paste, unless it stands elsewhere: then it can go back there again. */
class ReleasedThread implements QZ_UndoDAO {
  constructor(
    readonly released: Taken,
    private readonly last: QZ_Component | undefined,
  ) {}

  get isBack(): boolean {
    const { from, thread } = this.released;
    return thread.onPage === from;
  }

  undoChange(): void {
    const { from, thread } = this.released;
    if (standingBeside(from, thread.cid).length > 0) {
      taken.set(thread.cid, this.released);
      return;
    }
    new QZ_PositionUndo(thread, from.childComponents.size(), false).undoChange();
    if (this.last) lastWords.set(thread, this.last);
  }
}

const standingBeside = (page: QZ_Page, cid: string): Taken[] =>
  QZ_PagePool.getPages().data.flatMap((from) => {
    const thread = from === page ? null : from.getComponentByCID(cid);
    return thread ? { from, thread } : [];
  });

/** False when it stood nowhere else. */
function takeFromOthers(page: QZ_Page, thread: QZ_Component, change: Change): boolean {
  const last = lastWords.get(thread);
  if (last) change(page, () => takeWords(thread, last));
  lastWords.delete(thread);
  const others = standingBeside(page, thread.cid);
  for (const { from, thread: other } of others) {
    change(page, () => takeWords(thread, other));
    change(from, () => from.place(other, -1));
    taken.set(thread.cid, { from, thread: other });
  }
  return others.length > 0;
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
