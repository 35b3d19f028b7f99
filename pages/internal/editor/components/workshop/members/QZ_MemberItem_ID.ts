/*
 * Shows one member of the room as a card. Only the user id is stored; name, picture and status are
 * looked up in the room's members at each drawing, so a change of presence needs just a new
 * render.
 */
import './members.css';
import { withProperties } from '../../base/kind.ts';
import { roomMembers } from '../base/people.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { entryOf, type MemberEntry, memberRow } from './entries.ts';

/** `memberOnline` says whether the card shows that its member is there. */
const card = { memberUserId: '', memberOnline: true, borderColor: '#D9DBE3', esize: { width: 240, height: 72 } };

/** The card of a member of the room. It keeps only the user name. */
export class QZ_MemberItem_ID extends withProperties(Widget, card) {
  override readonly kindTitle = 'Member card';
  protected override readonly layout = 'is-strip';

  getMemberData(): MemberEntry {
    const { memberUserId: userid } = this;
    // An empty id skips the search. It ends like an id that is no longer in the room, with a
    // neutral entry that counts as offline, so the card can still be drawn.
    const member = userid && roomMembers().find((each) => each.userid === userid);
    if (member) return entryOf(member);
    return { id: '', userid, name: 'Member', uname: 'Member', online: false, profileImage: '', memberType: 'Member', isCurrentUser: false };
  }

  protected override followPresence(): void {
    this.render();
  }

  protected content(): unknown {
    return memberRow(this.getMemberData(), this.memberOnline);
  }
}

export class QZ_MemberItem_IDQuickSettings extends WidgetToolbar<QZ_MemberItem_ID> {
  override controls() {
    // The chosen colour goes to the border without being lightened.
    return [this.cardColor((color) => ({ borderColor: color })), this.toggle('Show online status', 'memberOnline', 'user-check')];
  }
}

export const QZ_MemberItem_IDSettings = panelWith(QZ_MemberItem_IDQuickSettings);
