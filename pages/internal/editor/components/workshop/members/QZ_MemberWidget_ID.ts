/*
 * Shows how many members are online as a strip with a dot, two counts and some faces. It stores
 * colours alone; the people come from `memberEntries` at each drawing, and a change of presence
 * renders it again. The user's own entry counts as online when signed in.
 */
import './members.css';
import { counted } from '#common/utils/amounts.ts';
import { lightenColor } from '#common/utils/colours.ts';
import { html, inlineStyle, withProperties } from '../../base/kind.ts';
import { face } from '../base/parts.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { memberEntries } from './entries.ts';

const presence = { accentColor: '#1F9D61', borderColor: '#D9DBE3', esize: { width: 280, height: 72 } };

/** The number of members online, with the faces of the first five. */
export class QZ_MemberWidget_ID extends withProperties(Widget, presence) {
  override readonly kindTitle = 'Presence';
  protected override readonly layout = 'is-strip';

  protected override followPresence(): void {
    this.render();
  }

  protected content(): unknown {
    const members = memberEntries();
    // The big number is that of everybody online, and only the faces are cut off. With 7 online
    // out of 9 members it reads '7 online' above the count of 9, beside five faces.
    const online = members.filter(({ online }) => online);
    return html`<i class="presence-dot" style=${inlineStyle({ color: this.accentColor })}></i>
      <span class="widget-column"><b class="qz-clip">${online.length} online</b><span class="widget-quiet qz-clip">${counted(members.length, 'member')}</span></span>
      <span class="widget-faces is-large" style=${inlineStyle({ '--face': this.accentColor })}>${online.slice(0, 5).map(({ uname, profileImage }) => face(uname, profileImage))}</span>`;
  }
}

export class QZ_MemberWidget_IDQuickSettings extends WidgetToolbar<QZ_MemberWidget_ID> {
  override controls() {
    return [
      this.cardColor((color) => ({ borderColor: lightenColor(color, 20) })),
      this.color(
        'Accent colour',
        'paint',
        ({ accentColor }) => accentColor,
        (widget, accentColor) => Object.assign(widget, { accentColor }),
      ),
    ];
  }
}

export const QZ_MemberWidget_IDSettings = panelWith(QZ_MemberWidget_IDQuickSettings);
