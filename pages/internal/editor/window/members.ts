import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatars } from '#common/widgets/avatar.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The others who are here now; a press lists all members. */
export function members(editor: EditorController): unknown {
  const { rtc } = qz_main;
  const others = rtc?.isInStep ? rtc.memberCollection.data.filter(({ userid }) => !QZ_UserSession.isUser(userid)) : [];
  if (others.length === 0) return nothing;
  const people = others
    .filter(({ online }) => online)
    .map(({ userid, uname, profileImage }) => ({ id: userid, name: uname, picture: profileImage }));
  const open = async ({ currentTarget }: Event) => (await import('./member-list.ts')).showCollabPopup(editor, currentTarget as HTMLElement);
  return html`<button class="qz-btn is-plain editor-members" aria-label="Members" aria-haspopup="dialog" @click=${open}>
      ${people.length > 0 ? avatars(people) : icon('users')}
    </button>
    <span class="qz-split"></span>`;
}
