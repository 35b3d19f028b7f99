import { html, type TemplateResult } from 'lit';
import type { RoomMember } from '#contract/rooms/room.ts';
import { face } from '../base/parts.ts';
import { getCurrentUserId, roomMembers } from '../base/people.ts';

export interface MemberEntry extends Omit<RoomMember, 'memberType'> {
  readonly memberType: string;
  readonly isCurrentUser: boolean;
}

/** The entry of a member in lists. The current user counts as online, whatever the room says. */
export function entryOf({ id, userid, name, uname, online, profileImage, memberType }: RoomMember): MemberEntry {
  const isCurrentUser = userid === getCurrentUserId();
  const shown = {
    name: isCurrentUser ? 'Me' : name,
    uname: uname || name,
    profileImage: profileImage || '',
    memberType: memberType || 'Owner',
  };
  return { id, userid, ...shown, online: online || isCurrentUser, isCurrentUser };
}

/** The entries of all members. For a user who is not signed in, nobody is online. */
export const memberEntries = (): MemberEntry[] =>
  roomMembers()
    .map(entryOf)
    .map((entry) => ({ ...entry, online: entry.online && getCurrentUserId() !== undefined }));

export function memberRow({ name, uname, profileImage, memberType, online }: MemberEntry, showsStatus = true): TemplateResult {
  return html`<span class="member-face ${showsStatus ? (online ? 'is-online' : 'is-offline') : ''}">${face(uname, profileImage)}</span>
    <span class="widget-column">
      <b class="qz-clip">${name}</b>
      <span class="widget-quiet qz-clip">${memberType}${showsStatus ? ` · ${online ? 'Online' : 'Offline'}` : ''}</span>
    </span>`;
}
