import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { AICredits } from '#subjects/account/ai-credits.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { DerezBarController } from './bar/DerezBarController.ts';
import type { SlimProject } from './records.ts';
import { SidebarListing } from './SidebarListing.ts';

export type TrashItem = { id: string; title: string } & ({ kind: 'space'; space: QZ_Atelion } | { kind: 'project'; project: QZ_Project });

/** A row by its group and its project; without an id, the head of the group. */
export interface RowPlace {
  gid: string;
  id?: string;
}

/** The time and place of a press on a row: in milliseconds, like `Date.now()`, and in window coordinates. */
export interface RowPress {
  at: number;
  x: number;
  y: number;
}

/** The row that was pressed to open its project. */
export interface PressedRow extends RowPlace, RowPress {
  isByKey: boolean;
  canRename: boolean;
  /** The second press, which renames it, came when its project was on the way already. */
  isTwice?: boolean;
}

/** The state that the topics of the sidebar share. Only its `listing` outlasts the page. */
export class SidebarState {
  readonly listing = new SidebarListing();
  readonly bar: DerezBarController;
  readonly element = Object.assign(document.createElement('aside'), {
    id: 'qzWSSidebar',
    className: 'qz-side is-docked',
    ariaLabel: 'Boards',
  });

  search = '';
  /** The groups that were asked for on this page. */
  readonly fetched = new Set<string>();
  /** Spaces first; null until they are loaded. */
  trashItems: TrashItem[] | null = null;
  credits: AICredits = {};

  /** The group that was last unfolded for the open project; the guessed one was folded before, and may fold again. */
  homeGid = '';
  guessedGid = '';
  activeRevealed = false;
  revealTarget: RowPlace | null = null;
  renaming: RowPlace | null = null;
  /** The project whose row shows as the chosen one before its page is there. */
  opening = '';
  /** The same, once the page goes: what it still draws is for the next one. */
  leftFor = '';
  /** The row that was pressed. It looks as if the pointer were over it until the pointer is heard of again, also on the next page. */
  pressed: PressedRow | null = null;
  /** While a project is about to open, what is typed is for that: ends when this page stays. */
  staying = new AbortController();
  /** The time at which a row was pressed, until that is a click. */
  pressBegan = 0;
  /** Pressed while the window was on its way to another project already. */
  instead: RowPlace | null = null;
  /** The recent projects in their new order, while somebody has their hand on the list. */
  laterRecents: SlimProject[] | null = null;
  /** The automation that shows over the project, an empty text for all of them, or null for none. */
  shownAutomation: string | null = null;
  /** The group into which a file is on its way. */
  importing = '';

  /** The user has opened the sidebar beside a cramped canvas. */
  keepOpen = false;
  autoHidden = false;
  /** The user works in the sides that the sidebar would push away: it comes back once the pointer has come this far to the right. */
  comesBackFrom = 0;

  /** Changes that show already, and that the service has not answered; and how many there have been. */
  pendingChanges = 0;
  changes = 0;
  readonly timers = { refresh: 0, slide: 0, open: 0 };

  constructor(readonly editor: EditorController) {
    qz_main.derezBarController ??= new DerezBarController(editor);
    this.bar = qz_main.derezBarController;
  }

  get state(): SidebarListing['state'] {
    return this.listing.state;
  }

  /** The open project, which the address names before it is loaded. A file that was made from one keeps its id, and is none of the list. */
  get openId(): string {
    if (this.leftFor) return this.leftFor;
    if (qz_main.FILEMODE) return '';
    return this.editor.projectObj?.id ?? new URLSearchParams(location.search).get('project') ?? '';
  }

  get query(): string {
    return this.search.trim().toLowerCase();
  }
}
