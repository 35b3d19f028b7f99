import { pictureAddress } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Folders, ProjectMember } from '#contract/powerups/planning.ts';
import { isAnonymous, roomMembers } from '../../components/workshop/base/people.ts';

export const projectFolders = (): Folders => ({
  imageFolder: pictureAddress('_').slice(0, -1),
  assetFolder: `${QZ_Global.getS3CdnURL()}app/`,
});

export function signedInMember(): ProjectMember {
  const { firstName, lastName, username, profileImage } = QZ_UserSession.getUser();
  return { name: `${firstName ?? ''} ${lastName ?? ''}`.trim(), email: username ?? '', profileImage };
}

/** A file of this machine is nobody else's: nothing in it is assigned or talked about. */
export const hasMembers = (): boolean => !qz_main.FILEMODE;

/** The members of the project, the user first. A visitor does not learn who they are. */
export function projectMembers(): ProjectMember[] {
  if (!hasMembers() || isAnonymous()) return [];
  const others = roomMembers()
    .filter(({ userid }) => !QZ_UserSession.isUser(userid))
    .map(({ userid, uname, profileImage }) => ({ name: uname || userid, email: userid, profileImage }));
  return QZ_UserSession.isSignedIn() ? [signedInMember(), ...others] : others;
}
