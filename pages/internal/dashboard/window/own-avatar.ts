/*
 * Draws the signed-in user's avatar; once photoTime is set it is added to the picture's address,
 * so that the browser does not show an older photo from its cache.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatar } from '#common/widgets/avatar.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function ownAvatar({ photoTime }: QZ_Main): unknown {
  const { firstName, lastName, username, profileImage } = QZ_UserSession.getUser();
  const name = `${firstName} ${lastName}`.trim() || username;
  return avatar({ name, id: username, picture: photoTime ? `${profileImage}&timestamp=${photoTime}` : profileImage });
}
