import { html, nothing, render } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { QZ_Permission } from '#common/QZ_Permission.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { ctrl } from '#common/utils/platform.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import type { RoomMember } from '#contract/rooms/room.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** Opens the list of all members with their state, the way to another's viewport, and what the user does with cursors. */
export async function showCollabPopup(editor: EditorController, anchor: HTMLElement): Promise<void> {
  const cursors = await editor.use('cursorController');
  const element = Object.assign(document.createElement('div'), {
    className: 'qz-popover editor-member-list',
    role: 'dialog',
    ariaLabel: 'Members',
  });
  const closing = (action: () => unknown) => () => {
    closePopover(anchor);
    action();
  };
  const row = (member: RoomMember) => {
    const { id, userid, name, uname, profileImage, memberType } = member;
    const goTo = closing(() => cursors?.goToUser({ userid }, uname));
    return html`<li id="qzProjectMemberItemShare${id}" class=${isOnline(member) ? 'is-online' : ''}>
      ${avatar({ id: userid, name: uname, picture: profileImage })}
      <div><span class="qz-clip">${name}</span><span class="qz-quiet"><i></i>${isOnline(member) ? 'Online' : 'Offline'} · ${memberType}</span></div>
      ${cursors && member.online && !isMe(member) ? html`<button class="qz-btn" @click=${goTo}>Go to view</button>` : nothing}
    </li>`;
  };
  const tools = () =>
    html`<div class="qz-line">
      <button class="qz-btn qz-grow" @click=${closing(() => cursors?.toggleCursors())}>
        ${icon('pointer')}${cursors?.displayCursors ? 'Hide Cursors' : 'Show Cursors'}
      </button>
      <button class="qz-btn qz-grow" @click=${closing(() => cursors?.askForChat())}>${icon('message-dots')}Cursor chat<span class="qz-key">${ctrl('/')}</span></button>
    </div>`;
  const draw = () => {
    const members = sortShareMembers(listedMembers(editor));
    const list = repeat(members, ({ id }) => id, row);
    render(
      html`<strong role="status">${onlineCount(editor, members)}</strong><ul class="qz-scroll">${list}</ul>${cursors ? tools() : nothing}`,
      element,
    );
  };
  draw();
  const signal = openPopover(anchor, element);
  if (signal) qz_main.rtc?.events.addEventListener('presence', draw, { signal });
}

/** The members that the user may see. A user who may not see all of them still sees those who are online. */
export function listedMembers({ projectObj }: EditorController): readonly RoomMember[] {
  const members = qz_main.rtc?.memberCollection.data ?? [];
  return QZ_Permission.deny(projectObj, 'canViewMembers') ? members.filter(isOnline) : members;
}

/** The user, those who are online, then the others. */
export function sortShareMembers(members: readonly RoomMember[]): RoomMember[] {
  const rank = (member: RoomMember) => (isMe(member) ? 0 : member.online ? 1 : 2);
  return members.toSorted((one, other) => rank(one) - rank(other));
}

function onlineCount({ projectObj }: EditorController, members: readonly RoomMember[]): string {
  const online = `${members.filter(isOnline).length} online`;
  if (QZ_Permission.deny(projectObj, 'canViewMembers')) return online;
  return `${online} out of ${members.length} ${members.length === 1 ? 'member' : 'members'}`;
}

const isMe = ({ userid }: RoomMember) => QZ_UserSession.isUser(userid);
const isOnline = (member: RoomMember) => member.online || isMe(member);
