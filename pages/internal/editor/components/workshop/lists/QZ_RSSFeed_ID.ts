/*
 * Shows the items of a news feed from a copy stored as JSON in the widget, so drawing them needs
 * no request. `fetchRSSFeed` asks the service for a feed and, if that succeeds and the user may
 * edit, writes address, heading and items in one edit. `askForFeed` turns failures into sentences,
 * which the widget shows above the items it already has. The toolbar starts the same fetch when
 * the address or the number of items changes.
 */
import { userLocale } from '#contract/locale.ts';
import './lists.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { fetchFromService } from '#common/remote.ts';
import { alert } from '#common/widgets/questions.ts';
import { type Feed, type FeedItem, feedPath, mostFeedItems } from '#contract/feed.ts';
import { readObject } from '#contract/rooms/tally.ts';
import { numberBox, toolButton, withProperties } from '../../base/kind.ts';
import { askAddress, hostOf, isWebAddress, withScheme } from '../base/ask-address.ts';
import { action, addingField, openWebPage } from '../base/parts.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';

const feed = {
  text: 'News feed',
  rssUrl: '',
  maxItems: 10,
  showImages: true,
  rssFeedObjJson: '',
  autoHeight: true,
  esize: { width: 420, height: 160 },
};

/** The latest items of a feed, as they were when somebody last fetched it. */
export class QZ_RSSFeed_ID extends withProperties(Widget, feed) {
  override readonly kindTitle = 'News feed';
  /**
   * The request under way, if there is one. Like `problem` it is no property in `feed`, but a
   * passing state of this one instance.
   */
  private fetching: AbortController | undefined;
  private problem = '';

  get items(): FeedItem[] {
    const { items } = readObject(this.rssFeedObjJson);
    // A maximum of 0 counts as 10. The stored copy is cut again here, so a lowered maximum shows
    // at once, whereas a raised one needs a new fetch.
    return (Array.isArray(items) ? items : []).slice(0, this.maxItems || 10).map((item) => {
      // Takes the fields by position, so the names on the left must keep the order of `members`.
      // Missing values become empty strings, even if an item is null.
      const [title = '', description = '', link = '', image = '', date = ''] = members.map((name) => String(item?.[name] ?? ''));
      return { title, description, link, image, date };
    });
  }

  override getSaidContent(): unknown {
    return [this.text, this.rssUrl, ...this.items.map(({ title }) => title)].filter(Boolean).join('\n');
  }

  /** Address and items are one undo step. A feed that cannot be read says why, and what was shown stays. */
  async fetchRSSFeed(url: string): Promise<void> {
    // A newer request replaces the older one, whose answer must no longer touch the widget.
    this.fetching?.abort();
    const fetching = new AbortController();
    this.fetching = fetching;
    this.problem = '';
    this.render();
    const answer = await askForFeed(url, fetching.signal);
    // The newer call now owns `fetching` and `problem`, so an overtaken one leaves without
    // resetting them.
    if (fetching.signal.aborted) return;
    this.fetching = undefined;
    this.problem = typeof answer === 'string' ? `The feed could not be loaded. ${answer}` : '';
    this.refresh();
    // The right to edit is tested after the wait, since it may have changed while the request was
    // running.
    if (typeof answer === 'string' || !this.canEdit) return;
    this.edit(() => {
      // Compared before `rssUrl` is overwritten. A heading that somebody has typed thus survives
      // fetching the same address again, and only a new address brings in the title of its feed.
      if (url !== this.rssUrl && answer.title) this.text = answer.title;
      this.rssUrl = url;
      this.rssFeedObjJson = JSON.stringify({ items: answer.items.slice(0, this.maxItems || 10) });
    });
  }

  protected content(): unknown {
    const { items, rssUrl, canEdit } = this;
    const reload = rssUrl && canEdit ? action('Fetch again', 'refresh', () => this.fetchRSSFeed(rssUrl)) : nothing;
    const state = this.fetching ? 'Loading…' : hostOf(rssUrl);
    // The field for an address disappears once there is one; after that the address is changed in
    // the toolbar. Off a page it is drawn even without the right to edit.
    const asks = !rssUrl && (canEdit || !this.onPage);
    return html`${this.heading(html`<span class="widget-quiet qz-clip" role="status">${state}</span>${reload}`)}
      ${this.problem ? html`<p class="widget-problem" role="alert">${icon('alert-circle')}${this.problem}</p>` : nothing}
      ${asks ? addingField('Paste the address of a feed', (text) => this.fetchRSSFeed(withScheme(text))) : nothing}
      <ul class="widget-list is-ruled">${items.map((item) => this.row(item))}</ul>
      ${items.length > 0 || asks ? nothing : html`<p class="widget-empty">No items</p>`}`;
  }

  private row({ title, description, link, image, date }: FeedItem): unknown {
    // A date that cannot be parsed gives NaN as its time, and the text is then shown as it came:
    // 'soon' stays 'soon'.
    const time = new Date(date);
    return html`<li class="widget-row feed-item">
      ${this.showImages && isWebAddress(image) ? html`<img src=${seenThroughService(image)} alt="" loading="lazy" draggable="false" />` : nothing}
      <span class="widget-column" dir="auto">
        ${link ? html`<button class="feed-title" role="link" @click=${() => openWebPage(link)}>${title || link}</button>` : html`<b>${title}</b>`}
        ${description ? html`<span class="feed-description">${description}</span>` : nothing}
        <span class="widget-quiet">${Number.isNaN(time.getTime()) ? date : time.toLocaleDateString(userLocale(), { dateStyle: 'medium' })}</span>
      </span>
    </li>`;
  }
}

const members = ['title', 'description', 'link', 'image', 'date'];

/** The feed, or a sentence that says why not. */
async function askForFeed(url: string, signal: AbortSignal): Promise<Feed | string> {
  try {
    const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ url }) };
    // Ends on whichever comes first, the caller's abort or 30 seconds.
    const response = await fetchFromService(feedPath, { ...request, signal: AbortSignal.any([signal, AbortSignal.timeout(30_000)]) });
    // The `await` is needed inside the `try`: without it, a body that is not valid JSON would
    // reject in the caller instead of reaching the `catch`.
    if (response.ok) return await response.json();
    // For other failures the body of the response is the explanation that the user reads.
    return response.status === 404 ? 'This service reads no feeds.' : await response.text();
  } catch {
    // An abort ends here as well, but `fetchRSSFeed` drops that answer before it can be shown.
    return 'The service did not answer.';
  }
}

export class QZ_RSSFeed_IDQuickSettings extends WidgetToolbar<QZ_RSSFeed_ID> {
  override controls() {
    const [first] = this.components;
    const ask = ({ currentTarget }: Event) =>
      askAddress(currentTarget as HTMLElement, { label: 'Feed address', value: first?.rssUrl ?? '', action: 'Fetch' }, (text) =>
        this.fetchRSSUrl(text),
      );
    // With nothing selected the value is undefined. Otherwise 0 is displayed as 10, in step with
    // how the widget reads it.
    const count = { value: first && (first.maxItems || 10), write: (count: number) => this.onMaxItemsChange(count) };
    return [
      toolButton('Feed address', 'rss', ask),
      html`<span class="widget-number">${numberBox('Most items', count, { icon: 'list-numbers', min: 1, max: mostFeedItems, decimals: 0 })}</span>`,
      this.toggle('Show pictures', 'showImages', 'photo'),
      this.borderToggle(),
      this.autoSize(),
    ];
  }

  fetchRSSUrl(text: string): void {
    // An address goes to the first selected feed alone, unlike the maximum, which concerns all
    // that are selected.
    if (text) void this.components[0]?.fetchRSSFeed(withScheme(text));
    else void alert('Please enter an RSS feed URL.');
  }

  onMaxItemsChange(maxItems: number): void {
    this.edit((feed) => Object.assign(feed, { maxItems }));
    // A higher maximum needs items that the stored copy does not hold: with 10 stored and a
    // maximum of 15, only 10 would appear. Feeds without an address have nothing to fetch.
    for (const feed of this.components) if (feed.rssUrl.trim()) void feed.fetchRSSFeed(feed.rssUrl);
  }
}

export const QZ_RSSFeed_IDSettings = panelWith(QZ_RSSFeed_IDQuickSettings);
