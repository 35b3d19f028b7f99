import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { getMD5 } from '#common/utils/addresses.ts';
import type { RoomMember } from '#contract/rooms/room.ts';

/** The user name of whoever is signed in, if anybody is. */
export const getCurrentUserId = (): string | undefined => QZ_UserSession.getUser().username || undefined;

export function getCurrentUserName(): string {
  const { firstName, lastName, username } = QZ_UserSession.getUser();
  return [firstName, lastName].filter(Boolean).join(' ') || (username ?? '');
}

/** The members of the room, or those that a window without one was told; a visitor learns of none. */
export const roomMembers = (): readonly RoomMember[] =>
  globalThis.qz_main?.rtc?.memberCollection?.data ?? globalThis.qz_main?.toldMembers ?? [];

const memberOf = (userId?: string) => roomMembers().find(({ userid }) => userid === userId);

/** `known` is what somebody was called who is no member any more. */
export const getMemberName = (userId: string, known = ''): string => memberOf(userId)?.uname || known || userId;

export const getMemberProfileImage = (userId?: string): string => memberOf(userId)?.profileImage ?? '';

/** Visitors of a public link learn nobody's name, nor does who sees the picture of a page or a template, which they see too. */
export function isAnonymous(): boolean {
  const { PUBLIC = false, RENDER = false, toldMembers } = globalThis.qz_main ?? {};
  return PUBLIC || (RENDER && !toldMembers);
}

/** A name for a person, the same in all windows of a project. It says nothing to an application, which could pass it on. */
export const idInApplications = (username: string): string =>
  username && `u${getMD5(`${globalThis.qz_main?.editorController?.projectObj?.id ?? ''} ${username.toLowerCase()}`)}`;
