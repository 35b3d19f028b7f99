import type { Socket } from 'socket.io-client';
import { isAnythingWaiting } from '#common/kept/drawer.ts';
import { keepTyped } from '#common/kept/typing.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { ServerEvents } from '#contract/rooms/room.ts';
import { isEditorPage } from '../editor-pages.ts';
import { hasAnyDrafts } from './draft-folders.ts';

/** How long the service may take to say what it has, in milliseconds. */
const patience = 5000;

/** The other editors, each in front while it asks about unsaved work. False as soon as the user keeps one open. */
export async function closeOtherWindows(): Promise<boolean> {
  for (const { id, page } of await shell.listWindows()) {
    if (id === shellWindowId || !isEditorPage(page)) continue;
    // Both calls fail when the window has closed by itself meanwhile, which is as good.
    await shell.focusWindow(id).catch(() => {});
    if (!(await shell.closeWindow(id).catch(() => true))) return false;
  }
  return true;
}

/** What was never saved or sent waits on this machine, and signing out removes it. */
export async function mayLoseDrafts(): Promise<boolean> {
  await keepTyped();
  if (!(await hasAnyDrafts()) && !(await isAnythingWaiting(findDataName))) return true;
  const detail = 'It comes back where you were writing or drawing it. Logging out removes it.';
  return confirm('This computer holds work that was never saved.', { detail, action: 'Log out', danger: true });
}

/** The service tells each connection how its data are named; an older one does not. */
async function findDataName(): Promise<string | undefined> {
  const { io } = await import('socket.io-client');
  const { username, password, company } = QZ_UserSession.getUser();
  const socket: Socket<ServerEvents> = io(QZ_Global.roomServerURL(), {
    forceNew: true,
    auth: { username, password, company },
    transports: ['websocket'],
  });
  const name = await new Promise<string | undefined>((resolve) => {
    socket.on('dataname', resolve);
    setTimeout(resolve, patience);
  });
  socket.disconnect();
  return name;
}
