/*
 * Lists the members of the room with a search field and a count of those online. The entries are
 * read afresh at each drawing, and the only state kept here is the search text. Typing sets it
 * through `filterMembers` and renders again, while a change of presence calls for a refresh. From
 * a row an editor can place a member card on the board, which receives the user id and looks up
 * the rest itself.
 */
import { matchesSearch } from '#contract/search.ts';
import './members.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { withProperties } from '../../base/kind.ts';
import { action } from '../base/parts.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { type MemberEntry, memberEntries, memberRow } from './entries.ts';

const list = { text: 'Members', autoHeight: true, borderColor: '#D9DBE3', esize: { width: 320, height: 300 } };

/** A list of all members of the room. Each row can put a card of its member on the board. */
export class QZ_MemberList_ID extends withProperties(Widget, list) {
  override readonly kindTitle = 'Member list';
  private search = '';

  /**
   * Covers the whole room, whatever is being searched for. The user's own entry reads 'Me', as
   * `entryOf` names it so.
   */
  override getSaidContent(): string {
    return [this.text, ...memberEntries().map(({ name }) => name)].join('\n');
  }

  filterMembers(searchText: string): void {
    this.search = searchText.trim();
    this.render();
  }

  async createMemberItemComponent({ userid }: MemberEntry, x: number, y: number): Promise<void> {
    await this.editor?.invokeComponent('QZ_MemberItem_ID', 'new', x, y, { values: { memberUserId: userid } });
  }

  protected override followPresence(): void {
    this.refresh();
  }

  /** Rows that the search leaves out still count for the height, which is everybody's. */
  protected content(): unknown {
    const members = memberEntries();
    // Compares with the displayed name, so users find their own row under 'Me'.
    const isFound = ({ name }: MemberEntry) => matchesSearch(name, this.search);
    const row = (entry: MemberEntry, index: number) => {
      // Cards go to the right of the list with a gap of 24. A step of 84 leaves 12 between cards
      // of the default height 72, so the row with index 2 places its card 168 below the top of the
      // list. The index counts left-out rows too, which keeps the place of a member the same
      // during a search.
      const place = () => this.createMemberItemComponent(entry, this.x + this.width + 24, this.y + 84 * index);
      return html`<li class="widget-row member-row ${isFound(entry) ? '' : 'is-left-out'}">
        ${memberRow(entry)}${this.canEdit ? html`<span class="widget-actions">${action(`Add a card for ${entry.uname}`, 'user-plus', place)}</span>` : nothing}
      </li>`;
    };
    const filter = ({ currentTarget }: Event) => this.filterMembers((currentTarget as HTMLInputElement).value);
    return html`${this.heading()}
      <div class="widget-adding">
        ${icon('search')}<input class="widget-field" data-passing aria-label="Search members" placeholder="Search members" @input=${filter} @focus=${restShortcuts} @blur=${wakeShortcuts} />
      </div>
      <ul class="widget-list is-close">${members.map(row)}</ul>
      <footer class="widget-foot">${members.filter(({ online }) => online).length} online out of ${counted(members.length, 'member')}</footer>`;
  }
}

export class QZ_MemberList_IDQuickSettings extends WidgetToolbar<QZ_MemberList_ID> {
  override controls() {
    return [this.autoSize()];
  }
}

export const QZ_MemberList_IDSettings = panelWith(QZ_MemberList_IDQuickSettings);
