import { clamp } from '#contract/clamp.ts';
import './picture-viewer.css';
import { html, nothing, render } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { type IconName, icon } from '#common/icons.ts';
import type { ViewerPicture } from '#common/utils/loading.ts';

/** Shows pictures one at a time over the whole page. Callers reach it by `viewPictures`. */
class PictureViewer {
  private readonly root = Object.assign(document.createElement('dialog'), { className: 'picture-viewer', ariaLabel: 'Picture viewer' });
  private items: readonly ViewerPicture[] = [];
  private index = 0;
  private readonly failed = new Set<string | undefined>();
  private opening = new AbortController();

  open(list: readonly (ViewerPicture | null | undefined)[], start = 0): void {
    const safe = list.map((item) => ({
      ...item,
      src: this.safeUrl(item?.src),
      fallback: this.safeUrl(item?.fallback),
      href: this.safeUrl(item?.href),
    }));
    const items = safe.filter(({ src, fallback }) => src || fallback);
    if (items.length === 0) return;
    this.close();
    this.items = items;
    this.failed.clear();
    this.opening = new AbortController();
    const { root } = this;
    const { signal } = this.opening;
    addEventListener('keydown', (event) => this.onKey(event), { capture: true, signal });
    root.addEventListener('click', ({ target }) => (target as Element).closest('img, button, a, figcaption') || this.close(), { signal });
    for (const type of ['wheel', 'mousedown', 'pointerdown', 'dblclick', 'contextmenu']) {
      root.addEventListener(type, (event) => event.stopPropagation(), { signal, passive: true });
    }
    document.body.append(root);
    this.show(clamp(Math.trunc(start) || 0, 0, items.length - 1));
    root.showModal();
  }

  show(index: number): void {
    const item = this.items[index];
    if (!item) return;
    this.index = index;
    const { name = '', sub, href, kind, action } = item;
    const source = [item.src, item.fallback].find((address) => address && !this.failed.has(address));
    const fail = () => this.failed.add(source) && this.show(this.index);
    const picture = html`<img src=${source ?? nothing} alt=${name} style="min-width: ${Number(item.minWidth) || 0}px" @error=${fail} />`;
    const link = (look: string, label: string, content: unknown) =>
      href ? html`<a class=${look} href=${href} target="_blank" rel="noopener noreferrer" aria-label=${label}>${content}</a>` : nothing;
    const act = () => {
      this.close();
      action?.run();
    };
    const isVideo = kind === 'video' || kind === 'youtube';
    const hasMore = this.items.length > 1;
    render(
      html`<figure>
          <div>
            ${source ? keyed(source, picture) : html`<p>This picture cannot be shown.</p>`}
            ${isVideo ? link('is-play', 'Play', icon('player-play-filled', 'large')) : nothing}
          </div>
          <figcaption><b>${name}</b><small>${[sub, hasMore && `${index + 1} of ${this.items.length}`].filter(Boolean).join(' · ')}</small></figcaption>
        </figure>
        <nav>
          ${typeof action?.run === 'function' ? html`<button class="qz-btn is-main" @click=${act}>${action.label}</button>` : nothing}
          ${link('is-round', isVideo ? 'Open video' : 'Open picture', icon('external-link'))}
          <button class="is-round" aria-label="Close" autofocus @click=${() => this.close()}>${icon('x')}</button>
        </nav>
        ${hasMore ? [this.arrow('Previous', 'chevron-left', -1), this.arrow('Next', 'chevron-right', 1)] : nothing}`,
      this.root,
    );
  }

  /** Goes on or back. After the last picture comes the first. */
  step(delta: number): void {
    this.show((this.index + delta + this.items.length) % this.items.length);
  }

  close(): void {
    this.opening.abort();
    this.root.close();
    this.root.remove();
  }

  isOpen(): boolean {
    return this.root.open;
  }

  /** Empty for an address that could run something. */
  safeUrl(text: unknown): string {
    const address = typeof text === 'string' && text.trim() ? URL.parse(text, location.href)?.href : undefined;
    return address && /^(https?:|blob:|data:image\/)/i.test(address) ? address : '';
  }

  private onKey(event: KeyboardEvent): void {
    event.stopImmediatePropagation();
    if (!['Tab', 'Enter', ' '].includes(event.key)) event.preventDefault();
    if (event.key === 'Escape') this.close();
    if (event.key === 'ArrowLeft') this.step(-1);
    if (event.key === 'ArrowRight') this.step(1);
  }

  private arrow(label: string, name: IconName, delta: number): unknown {
    return html`<button class="is-round is-${label.toLowerCase()}" aria-label=${label} @click=${() => this.step(delta)}>${icon(name)}</button>`;
  }
}

export const QZ_PictureViewer = new PictureViewer();
