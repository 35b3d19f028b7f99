import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import { type RoomPresence, userOf } from '#contract/rooms/room.ts';
import { giveMissingRoom } from '../components/base/edit-letters.ts';
import { QZ_ChangeManager } from '../model/QZ_ChangeManager.ts';
import type { RoomController } from './RoomController.ts';

/** Keeps who is in the room. */
export const presenceOperations = {
  showPresence({ members, sessions, takePatches = false, mergesAlike = true, unpacks = false }: RoomPresence): void {
    Object.assign(this, { takePatches, mergesAlike, unpacks });
    this.settleSoon();
    this.onlineSessions = new Map(sessions.map((name) => [name, userOf(name)]));
    const own = sessions.find((name) => name.startsWith(`${this.sessionID}#`));
    // The user may have got another address since the window opened.
    if (own && !qz_main.PUBLIC) QZ_UserSession.getUser().username = userOf(own);
    for (const name of this.lockedComponents.keys()) if (!this.onlineSessions.has(name)) this.lockedComponents.delete(name);
    const hadCompany = this.sessionCount > 1;
    this.sessionCount = sessions.length;
    this.hadCompany ||= sessions.length > 1;
    const online = new Set(this.onlineSessions.values());
    const list = members.map(({ id, userid, name, type }) => ({
      id,
      userid,
      memberType: type,
      uname: name || userid,
      online: online.has(userid),
      name: QZ_UserSession.isUser(userid) ? 'Me' : name || userid,
      profileImage: avatarURL(userid, 32),
    }));
    this.memberCollection.data.splice(0, Number.POSITIVE_INFINITY, ...list);
    this.releaseLocks(online);
    this.sendOwn();
    if (hadCompany && this.sessionCount === 1) this.takeOver();
    if (this.sessionCount > 1 && this.replacing.size > 0) void this.editor.saveProject();
    this.events.dispatchEvent(new Event('presence'));
    // Whoever has gone may have left words without room.
    if (this.editor.page) void giveMissingRoom(this.editor.page);
    this.editor.redraw();
  },

  /** Nobody tells this window any more who is there, nor when they leave: their pointers and carets go, and their names stay. */
  loseCompany(): void {
    this.onlineSessions.clear();
    this.lockedComponents.clear();
    const { data } = this.memberCollection;
    data.splice(0, Number.POSITIVE_INFINITY, ...data.map((member) => ({ ...member, online: false })));
    this.events.dispatchEvent(new Event('presence'));
  },

  /** The others have gone: what they have not saved is now this window's to save. */
  takeOver(): void {
    const { editor } = this;
    const isTreeSaved = this.tree?.isSaved && editor.getProjectXML() === editor.projectObj?.data;
    if (editor.EDITOR && (editor.changedPages.length > 0 || !isTreeSaved)) QZ_ChangeManager.CHANGED(true);
  },
} satisfies ThisType<RoomController>;
