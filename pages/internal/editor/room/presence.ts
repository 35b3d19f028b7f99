import { type Presence, userOf } from '../../../../contract/rooms/room.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { avatarURL } from '../../common/records/people.ts';
import type { RoomController } from './RoomController.ts';

/** Who is in the room. */
export const presenceOperations = {
  showPresence({ members, sessions }: Presence): void {
    this.onlineSessions = new Map(sessions.map((name) => [name, userOf(name)]));
    this.sessionCount = sessions.length;
    const online = new Set(this.onlineSessions.values());
    const list = members.map(({ id, userid, name, type }) => ({
      ...{ id, userid, memberType: type, uname: name || userid, online: online.has(userid) },
      name: QZ_UserSession.isUser(userid) ? 'Me' : name || userid,
      profileImage: avatarURL(userid, 32),
    }));
    this.memberCollection.data.splice(0, Number.POSITIVE_INFINITY, ...list);
    this.releaseLocks(online);
    this.sendOwn();
    this.editor.redraw();
  },
} satisfies ThisType<RoomController>;
