import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import { knownLayout } from '#subjects/workspaces/layout.ts';
import { parseAutomationLink } from './automation-links.ts';

/** The place of a board: the private ones, the default workspace, or another one. */
export interface Home {
  readonly kind: 'private' | 'default' | 'space';
  readonly title: string;
}

const joinIntentKey = 'qzWSJoinIntent';
const dismissedFor = 86_400_000;

/** The workspace sidebar, as the window and other features use it, also before its code is there. */
export const QZ_WorkspaceSidebar = {
  liveDismissKey: 'qzWSLiveDismissed',

  /** The new layout is on, and this is a window in which its user works. */
  isEnabled(): boolean {
    const { PUBLIC, RENDER, WORKSPACE_WINDOW } = qz_main;
    if (PUBLIC || RENDER || globalThis.QZ_ISMAS || !QZ_UserSession.isSignedIn()) return false;
    return WORKSPACE_WINDOW || knownLayout().layout === 'new';
  },

  isActive: (): boolean => qz_main.workspaceSidebar !== undefined,
  isOpen: (): boolean => document.body.classList.contains('qzWSOpen'),

  /** False where there is no sidebar. */
  toggle(): boolean {
    qz_main.sidebarController?.setOpen(!QZ_WorkspaceSidebar.isOpen());
    return QZ_WorkspaceSidebar.isActive();
  },

  parseAutomationLink,

  currentHome: (): Home | null => qz_main.sidebarController?.currentHome() ?? null,
  /** The title of a workspace as the sidebar lists it, also before its code is there; empty for one that it does not have. */
  titleOf: (spaceId: string): string =>
    document.querySelector(`#qzWSSidebar [data-gid="space:${CSS.escape(spaceId)}"] > .qzWSGroupTitle`)?.textContent?.trim() ?? '',
  toastsAlerts: (): boolean => qz_main.sidebarController !== undefined,
  showsLiveMeeting: (projectid: string): boolean =>
    qz_main.sidebarController?.live.visible.some((meeting) => meeting.projectid === projectid) ?? false,

  /** When each was dismissed, by its id, in any window. */
  liveMeetingsDismissed(): Record<string, number> {
    const all = Object.entries(readStored<Record<string, number>>(QZ_WorkspaceSidebar.liveDismissKey) ?? {});
    return Object.fromEntries(all.filter(([, time]) => Date.now() - time <= dismissedFor));
  },

  dismissLiveMeeting(meetingId: string): void {
    writeStored(QZ_WorkspaceSidebar.liveDismissKey, { ...QZ_WorkspaceSidebar.liveMeetingsDismissed(), [meetingId]: Date.now() });
    qz_main.sidebarController?.render();
  },

  /** The board that this window opens next joins its meeting. */
  setJoinIntent: (projectid: string): void => writeStored(joinIntentKey, projectid, 'sessionStorage'),

  consumeJoinIntent(projectid: string): boolean {
    const isMeant = projectid !== '' && readStored(joinIntentKey, 'sessionStorage') === projectid;
    if (isMeant) QZ_WorkspaceSidebar.setJoinIntent('');
    return isMeant;
  },
};

declare global {
  interface QZ_Main {
    /** The sidebar, in a window that has one. */
    workspaceSidebar?: typeof QZ_WorkspaceSidebar;
  }
}
