import { html, nothing } from 'lit';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { avatars } from '../../common/widgets/avatar.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The others who are here now. */
export function members(_editor: EditorController): unknown {
  const { rtc } = qz_main;
  const others = rtc?.isInStep ? rtc.memberCollection.data.filter(({ online, userid }) => online && !QZ_UserSession.isUser(userid)) : [];
  if (others.length === 0) return nothing;
  const people = others.map(({ userid, uname, profileImage }) => ({ id: userid, name: uname, picture: profileImage }));
  return html`${avatars(people)}<span class="qz-split"></span>`;
}
