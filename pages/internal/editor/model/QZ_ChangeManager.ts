import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { ReplayAction } from '#contract/rooms/changes.ts';
import { makeDueEdits, makeInTurns } from './due-edits.ts';
import { isPresent } from './PropertyStore.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { QZ_Page } from './QZ_Page.ts';
import { openPage, services, withPageOpen } from './services.ts';
import { finish, type InSteps } from './sharing/in-steps.ts';
import { shareStep } from './sharing/share-step.ts';
import { followEdit, followReplay, keepGroupEnds, restackAfter } from './undo/follow-edit.ts';
import { isBehind } from './undo/front.ts';
import { hasLeftInUse } from './undo/in-use.ts';
import { keepThreadsOnce, releaseThreads } from './undo/one-thread.ts';
import { entriesIn, QZ_MetaUndo } from './undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from './undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from './undo/QZ_UndoDAO.ts';
import { endPreview, gather, joinStep, previewStep, withoutPreview } from './undo/step.ts';
import { tellStored } from './undo/tell-stored.ts';

let isChanged = false;
let action: ReplayAction = null;

/** Keeps the change flag of the open project, and undoes and redoes on the open page. */
export const QZ_ChangeManager = {
  /**
   * Lets `change` change each item, and whatever else it reaches. All of it is one undo step, and co-editors hear of it
   * unless `share` is false. With `reselect`, undoing and redoing leaves the components selected. `page` is a loaded page that need not
   * show: the step is undone there. It is where the first item lies; something new comes to the open one.
   */
  edit<Item>(items: Iterable<Item>, change: (item: Item) => void, { share = true, reselect = false, page = pageOf(items) } = {}): void {
    const work = () => {
      for (const item of items) change(item);
    };
    const finish = (entries: QZ_UndoDAO[]) => {
      if (share) shareStep(entries);
      if (entries.length > 0) QZ_ChangeManager.addUndo(asOne(entries, reselect));
    };
    const step = () => gather(work, finish, [followEdit, restackAfter, keepGroupEnds]);
    if (page) withPageOpen(page, step);
    else step();
  },

  /**
   * Shows a change that still goes on, such as a drag: nothing is recorded or sent. Each preview starts from the values before
   * the first, and so does the `edit` that ends them.
   */
  preview<C extends QZ_Component>(components: Iterable<C>, assign: (component: C) => void): void {
    previewStep(() => {
      for (const component of components) assign(component);
    });
  },
  /** Shows the values before the preview again. */
  endPreview,
  /** Runs code that reads the page as it was before a preview that still goes on. */
  withoutPreview,

  /** Records an entry whose change is already made; inside an edit it becomes a part of that. */
  addUndo(entry: QZ_UndoDAO): void {
    if (joinStep(entry)) return;
    const page = recordingPage();
    if (!page) return;
    tellStored(entry);
    page.redo.length = 0;
    push(page.undo, entry);
  },

  /** The replayed entry, null when there is none, nothing while undoing is blocked. What is open in front of the page keeps it to itself. */
  execUndo: (): QZ_UndoDAO | null | undefined => replayLast('undo', 'redo'),
  execRedo: (): QZ_UndoDAO | null | undefined => replayLast('redo', 'undo'),

  /**
   * Undoes or redoes what a user asks for. Where the last step has changed very much of a long text, in which others may have written since, the
   * window answers while it is worked out. `then` hears what `execUndo` and `execRedo` answer.
   */
  replaySoon(from: 'undo' | 'redo', then?: (entry: QZ_UndoDAO | null | undefined) => void): void {
    makeDueEdits();
    const replay = () => {
      const entry = from === 'undo' ? QZ_ChangeManager.execUndo() : QZ_ChangeManager.execRedo();
      then?.(entry);
    };
    const last = openPage()?.[from].at(-1);
    const steps = (last ? entriesIn(last) : []).flatMap((entry) => (entry instanceof QZ_PropUndo && entry.ahead) || []);
    const ahead = (function* (): InSteps<void> {
      for (const each of steps) yield* each;
    })();
    const replayAfterAll = () => {
      finish(ahead);
      replay();
    };
    if (steps.length > 0) void makeInTurns(ahead, replayAfterAll);
    else replay();
  },

  /** Takes back steps of a page, wherever they stand among the others. That is a step of its own. */
  takeBack(page: QZ_Page, steps: readonly QZ_UndoDAO[]): void {
    const left = page.undo.filter((entry) => !steps.includes(entry));
    page.undo.splice(0, page.undo.length, ...left);
    const undo = () => {
      for (const step of steps.toReversed()) step.undoChange();
    };
    const finish = (inverse: QZ_UndoDAO[]) => {
      shareStep(inverse);
      if (inverse.length > 0) QZ_ChangeManager.addUndo(asOne(inverse, false));
    };
    withPageOpen(page, () => replaying('metaundo', () => gather(undo, finish, [followReplay, keepGroupEnds])));
  },

  /** Forgets the newest entry, so that its change cannot be undone. */
  delLastUndo(): void {
    openPage()?.undo.pop();
  },

  /** The replay under way, for the change records of what it does. */
  getAction: (): ReplayAction => action,

  getCHANGED: (): boolean => isChanged,

  /** Says whether there are unsaved changes. */
  CHANGED(flag: boolean): void {
    isChanged = flag;
    const { editorController: editor, rtc } = services();
    const page = openPage();
    // What changes beside a page that somebody else has locked is no change of that page: saved from here, it would lose theirs.
    if (flag && page && !page.rtcEditor) {
      page.changed = true;
      page.revisionChanged = true;
      rtc?.editorSync?.('lockEditing', page);
    }
    const { revisionController } = services();
    if (flag && revisionController) revisionController.revisionChanged = true;
    if (flag) editor?.setUnSaveState?.();
    else editor?.setSaveState?.();
    tellHost(flag);
  },
};

/** The user may have gone to another page while an answer for these was on its way. */
function pageOf(items: Iterable<unknown>): QZ_Page | null {
  const [first] = items;
  return (first as Partial<QZ_Component> | null | undefined)?.onPage ?? openPage();
}

const stackSize = 101;

function push(stack: QZ_UndoDAO[], entry: QZ_UndoDAO): void {
  stack.push(entry);
  keepLittle(entry);
  if (stack.length > stackSize) stack.shift();
  QZ_ChangeManager.CHANGED(true);
}

function keepLittle(entry: QZ_UndoDAO): void {
  if (entry instanceof QZ_MetaUndo) entry.metaObj.forEach(keepLittle);
  else if (entry instanceof QZ_PropUndo) entry.keepLittle();
}

function asOne(entries: QZ_UndoDAO[], reselect: boolean): QZ_UndoDAO {
  const [first] = entries;
  return first && entries.length === 1 && !reselect ? first : new QZ_MetaUndo(entries, reselect);
}

/** What is done while symbols are updated cannot be undone. */
function recordingPage(): QZ_Page | null {
  const editor = services().editorController;
  return editor?.UPDATESYMBOLMODE ? null : openPage();
}

function replayLast(from: 'undo' | 'redo', to: 'undo' | 'redo'): QZ_UndoDAO | null | undefined {
  makeDueEdits();
  const editor = services().editorController;
  const page = openPage();
  if (!page || editor?.pageloaded === false || editor?.compMode || editor?.VIEWER || editor?.SPECMODE) return undefined;
  const next = () => {
    const entry = page[from].at(-1);
    return entry && !isBehind(entry) ? page[from].pop() : undefined;
  };
  // An entry whose components a co-editor has deleted meanwhile changes nothing, so the one before it is taken too.
  for (let entry = next(); entry; entry = next()) {
    if (replay(entry, from, page[to])) return entry;
    if (hasLeftInUse()) break;
    if (!isOvertaken(entry)) continue;
    display_ActionIndicator('Somebody has changed this since, so it stays as it is.');
    break;
  }
  editor?.redraw?.();
  return null;
}

/** What several people write, others may have replaced. The step before it may be the making of it all, which nobody means to undo. */
const isOvertaken = (entry: QZ_UndoDAO): boolean =>
  entry instanceof QZ_MetaUndo
    ? entry.metaObj.some(isOvertaken)
    : entry instanceof QZ_PropUndo && entry.written !== undefined && isPresent(entry.obj);

/** False when the replay changes nothing. */
function replay(entry: QZ_UndoDAO, from: 'undo' | 'redo', opposite: QZ_UndoDAO[]): boolean {
  let done: readonly QZ_UndoDAO[] = [];
  hasLeftInUse();
  const page = openPage();
  const finish = (inverse: QZ_UndoDAO[]) => {
    shareStep(inverse);
    const reselect = entry instanceof QZ_MetaUndo && entry.reselectMeta;
    done = inverse;
    const released = page ? releaseThreads(page, entry) : [];
    if (inverse.length > 0) push(opposite, asOne([...released, ...inverse], reselect));
  };
  replaying(entry instanceof QZ_MetaUndo ? 'metaundo' : from, () =>
    gather(() => entry.undoChange(), finish, [followReplay, keepGroupEnds]),
  );
  if (page) keepThreadsOnce(page, done, changeBeside);
  if (done.length > 0) services().editorController?.showReplayed?.(entry, done);
  return done.length > 0;
}

/** Changes a page for everybody, without a step there. */
function changeBeside(page: QZ_Page, work: () => void): void {
  const finish = (entries: QZ_UndoDAO[]) => {
    shareStep(entries);
    if (entries.length > 0) QZ_ChangeManager.CHANGED(true);
  };
  withPageOpen(page, () => gather(work, finish, [keepGroupEnds]));
}

/** Change records say which replay they come from. */
function replaying(kind: ReplayAction, work: () => void): void {
  action = kind;
  try {
    work();
  } finally {
    action = null;
  }
}

/** A code editor that hosts the window shows the state too. */
function tellHost(flag: boolean): void {
  const { INTEGRATION, INTEGRATION_TYPE } = services();
  if (INTEGRATION && INTEGRATION_TYPE === 'vscode') parent.postMessage({ type: 'setChangeState', isChanged: flag }, '*');
}
