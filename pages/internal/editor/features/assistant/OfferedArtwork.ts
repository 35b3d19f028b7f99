/*
 * Offers library artwork as a row of picture buttons in the conversation. Constructing it starts a
 * single search, and drawing shows whatever that search has left so far, so the redraw at its end
 * is what brings the pictures up.
 */
import { html, type TemplateResult } from 'lit';
import type { WindowCalls } from '#contract/ai/hands.ts';
import type { ArtworkEntry } from '#contract/artwork.ts';
import { assetPath } from '#contract/artwork.ts';
import { svgAddress } from '../../components/base/svg-file.ts';
import { admitsDrawing } from '../../generating/obstacle.ts';
import type { AssistantController } from './AssistantController.ts';

/** How many pictures are offered. */
const most = 12;

/** Icons, shapes or illustrations of the libraries; a press places one. */
export class OfferedArtwork {
  /**
   * Undefined while the search runs, which draws an empty busy row; an empty array means that
   * nothing was found and draws the sentence instead.
   */
  private entries: readonly ArtworkEntry[] | undefined;

  constructor(
    private readonly assistant: AssistantController,
    private readonly wanted: WindowCalls['artwork'],
  ) {
    void this.load();
  }

  draw(): TemplateResult {
    const { kind, words } = this.wanted;
    if (this.entries?.length === 0) return html`<p class="qz-quiet">The libraries have no ${kind} for “${words}”.</p>`;
    const picture = ({ setid, n, l }: ArtworkEntry) => {
      const path = assetPath(kind, setid, n);
      const place = async () => {
        const { editor } = this.assistant;
        // Asked at the press, not when drawn, because the card stays in the conversation while the
        // editor moves on.
        if (admitsDrawing(editor)) await (await editor.use('artworkController'))?.add(kind, path, l);
      };
      return html`<button data-id=${n} data-setid=${setid} aria-label=${l} title=${l} @click=${place}><img src=${svgAddress(path)} alt="" /></button>`;
    };
    return html`<div class="hands-pictures is-small" aria-busy=${!this.entries}>${this.entries?.map(picture)}</div>`;
  }

  private async load(): Promise<void> {
    const { kind, words } = this.wanted;
    const library = await this.assistant.editor.use('artworkController');
    // A failed search counts as an empty one, so the row does not stay busy. Of entries with the
    // same n, the Map below keeps the first one's position but the last one's data: n of a, b, a
    // gives two buttons, a from the later pack.
    const found = await library?.packs.searchAll(kind, words).catch(() => []);
    // The packs say the same things: one of each name is enough.
    this.entries = [...new Map((found ?? []).map((entry) => [entry.n, entry])).values()].slice(0, most);
    this.assistant.view.redraw();
  }
}
