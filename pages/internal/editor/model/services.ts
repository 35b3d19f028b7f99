import type { Change } from '#contract/rooms/changes.ts';
import type { Owner } from './PropertyStore.ts';
import type { QZ_Page } from './QZ_Page.ts';
import type { QZ_UndoDAO } from './undo/QZ_UndoDAO.ts';

/** What the model asks of the editor controller that shows it. */
interface EditorServices {
  /** The open page; edits are recorded on its undo stack. */
  readonly page?: QZ_Page | null;
  /** False while its content is on its way. */
  readonly pageloaded?: boolean;
  readonly VIEWER?: boolean;
  readonly SPECMODE?: boolean;
  readonly UPDATESYMBOLMODE?: boolean;
  /** A component waits to be drawn on the page. */
  readonly compMode?: unknown;
  /** The group whose members are edited one by one. */
  readonly currentGroupEdit?: string | null;
  readonly projectObj?: { readonly id: string; readonly company: string } | null;
  redraw?(): void;
  setUnSaveState?(): void;
  setSaveState?(): void;
  /** What the page holds has another extent. */
  resizePageSoon?(): void;
  /** Selects these and nothing else, such as what an undone or redone gesture has changed. */
  selectItems?(items: readonly Owner[]): void;
  /** Which of these threads, by their `cid`, stand on pages that this window does not have. */
  findStandingThreads?(cids: string[]): Promise<ReadonlySet<string>>;
  /** Leads the user to what an undo or a redo has done. `inverse` would take that back. */
  showReplayed?(replayed: QZ_UndoDAO, inverse: readonly QZ_UndoDAO[]): void;
}

/** What the model asks of the project's room. */
interface RoomServices {
  changeSync(change: Change, page: QZ_Page): void;
  editorSync?(command: 'lockEditing' | 'unlockEditing', page: QZ_Page): void;
}

interface Services {
  readonly editorController?: EditorServices | null;
  readonly rtc?: RoomServices | null;
  readonly revisionController?: { revisionChanged: boolean } | null;
  readonly INTEGRATION?: boolean;
  readonly INTEGRATION_TYPE?: string;
}

/** The window's main object as the model sees it. Each service may be missing, so the model also works alone. */
export function services(): Services {
  return (globalThis.qz_main ?? {}) as Services;
}

/** The page that edits are made to and recorded on: the one that shows, unless `withPageOpen` names another. */
export function openPage(): QZ_Page | null {
  return named ?? services().editorController?.page ?? null;
}

let named: QZ_Page | null = null;

/** Runs `work` as if that page were open. It has to be loaded. */
export function withPageOpen(page: QZ_Page, work: () => void): void {
  const before = named;
  named = page;
  try {
    work();
  } finally {
    named = before;
  }
}
