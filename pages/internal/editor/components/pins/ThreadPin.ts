import { nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { cutText } from '#contract/cut-text.ts';
import { type PinEntry, resolutionId } from '#contract/records/PinEntry.ts';
import { html, inlineStyle, withProperties } from '../base/kind.ts';
import { Pin } from './Pin.ts';

/** A pin with a thread of comments, which can be resolved. */
export abstract class ThreadPin extends withProperties(Pin, { commentJson: '{}', showType: 'icon', commentCount: 0 }) {
  override readonly list = 'comments';
  abstract override readonly kindIcon: IconName;

  get resolved(): boolean {
    return this.e2xml.optionalText('resolved') === 'true';
  }

  /** The user who has resolved the pin last, and when; the date is empty when it is not resolved. */
  get resolution(): Pick<PinEntry, 'id' | 'username' | 'firstName' | 'createDate'> {
    const { e2xml } = this;
    const createDate = new Date(Number.parseInt(e2xml.optionalText('resolvedAt'), 10) || Number.NaN).toJSON() ?? '';
    return {
      id: resolutionId(this.cid),
      username: e2xml.optionalText('resolvedBy'),
      firstName: e2xml.optionalText('resolvedByName'),
      createDate,
    };
  }

  /** Reopening keeps who has resolved it last. */
  setResolved(resolved: boolean, resolvedAt = Date.now()): void {
    const { username, firstName } = QZ_UserSession.getUser();
    this.tell({ ...(resolved && username && { resolvedBy: username, resolvedByName: firstName ?? '', resolvedAt }), resolved });
  }

  /** Whether somebody else has written since the user last looked. */
  hasUnread(): boolean {
    const { username } = QZ_UserSession.getUser();
    const seen = this.seenTime;
    return Boolean(username) && this.news.some((comment) => comment.username !== username && Date.parse(comment.createDate) > seen);
  }

  /** Up to its newest comment: the clocks of others may be ahead. */
  markSeen(): void {
    if (!this.hasUnread()) return;
    localStorage.setItem(`qzPinSeen_${this.cid}`, String(Math.max(...this.entries.map(({ createDate }) => Date.parse(createDate) || 0))));
    this.render();
  }

  /** The first words of the first comment. */
  getCommentLabel(): string {
    const first = this.entries[0]?.message;
    const message = typeof first === 'string' ? first.trim() : '';
    const label = cutText(message.split(' ').slice(0, 3).join(' '), 20);
    return message.length > label.length ? `${label}...` : label || this.kindTitle;
  }

  override getLayerLabel(): string {
    return this.getCommentLabel();
  }

  override draw() {
    const { length } = this.entries;
    return html`<div class="pin ${this.resolved ? 'is-resolved' : ''}" style=${inlineStyle({ backgroundColor: this.color })} title=${this.getCommentLabel()}>
      ${icon(this.resolved ? 'check' : this.kindIcon)}${length > 1 ? html`<b>${length}</b>` : nothing}
      ${this.hasUnread() ? html`<i role="img" aria-label="Unread"></i>` : nothing}
    </div>`;
  }

  /** The comments that can be unread. */
  protected get news(): PinEntry[] {
    return this.entries;
  }

  private get seenTime(): number {
    try {
      return Number.parseInt(localStorage.getItem(`qzPinSeen_${this.cid}`) ?? '0', 10);
    } catch {
      return 0;
    }
  }
}
