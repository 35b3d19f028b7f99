/*
 * Draws the templates as tiles under a heading with their filters. The listing it extends holds
 * the items, the chosen tag, the category and the typed text; each field here reads one of these
 * and hands a change straight back to the listing. A chosen tile goes to the handler given to the
 * constructor.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { choice, dropDown } from '#common/widgets/fields/choices.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import type { GalleryQuery } from '#contract/managers/QZ_DashboardTemplateManager.ts';
import { GalleryListing } from '#subjects/workspaces/create/listings.ts';
import { startTile } from '#subjects/workspaces/create/start-tile.ts';
import { categoriesOf, type Start } from '#subjects/workspaces/create/starts.ts';

const tags = { all: 'All', wireframe: 'Wireframes', board: 'Boards' };

/** The templates on the home view. */
export class TemplateGallery extends GalleryListing {
  constructor(
    private readonly openAllItemHandler: (template: Start) => void,
    redraw: () => void,
  ) {
    super(redraw);
    this.open();
  }

  /** A store without templates has no gallery. */
  draw(): TemplateResult | typeof nothing {
    // With a problem and no templates the section is still drawn, with its heading and foot.
    if (this.seen.size === 0 && !this.problem) return nothing;
    const tag = this.allItemFilter;
    const seen = [...this.seen.values()];
    // Both sides are compared as yes or no, so “board” keeps the boards and “wireframe” keeps
    // whatever is not a board. The categories are taken from this narrowed list, while the tag
    // choice looks at all that was seen: it would otherwise vanish as soon as “Wireframes” is
    // picked.
    const ofTag = seen.filter(({ kind }) => tag === 'all' || (kind === 'board') === (tag === 'board'));
    const tagFilter = choice<GalleryQuery['tag']>('Templates for', { value: tag, write: (picked) => this.filterByTag(picked) }, tags);
    return html`<section class="dashboard-gallery" aria-label="Templates">
      <header class="qz-line create-filters">
        <h2 class="qz-heading qz-grow">Start from a template</h2>
        ${seen.some(({ kind }) => kind === 'board') ? tagFilter : nothing}
        ${dropDown<string>('Category', { value: this.category, write: (category) => this.filter(category) }, categoriesOf(ofTag))}
        ${searchField('Search templates', { value: this.typed, write: (text) => this.search(text) })}
      </header>
      <div class="create-tiles">${this.items.map((item) => startTile(item, { choose: () => this.openAllItemHandler(item) }))}</div>
      ${this.drawFoot('No template matches.')}
    </section>`;
  }
}
