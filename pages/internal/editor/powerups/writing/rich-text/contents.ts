/*
 * Shows headings in a popover with a search field and hands the id of the chosen one to the
 * caller. What is written in the field calls filterTopics again, which draws field and rows anew
 * into the same element, so the search text is kept nowhere else.
 */
import { matchesSearch } from '#contract/search.ts';
import './rich-text.css';
import { html, nothing, render } from 'lit';
import { searchField } from '#common/widgets/controls.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';

interface Listed {
  /** The headings that are listed, as they stand in the document. */
  readonly headings: readonly HTMLElement[];
  /** Goes to the heading of this id, or to the top. */
  go(id?: string): void;
  readonly hasTop?: boolean;
}

/** Lists the headings of a document beside a button, to go there. */
export function showContents(anchor: HTMLElement, { headings, go, hasTop }: Listed): void {
  const element = popoverElement('Contents', 'doc-contents');
  // Headings without text get no row; if none is left, the message below says that the document
  // has no list yet.
  const named = headings.filter(({ textContent }) => textContent.trim());
  const row = (text: string | null, depth: string | undefined, id?: string) => {
    const leave = () => {
      closePopover(anchor);
      go(id);
    };
    return html`<button class="qz-row" style="--depth: ${depth}" @click=${leave}><span class="qz-clip">${text}</span></button>`;
  };
  const filterTopics = (value: string) => {
    const found = named.filter(({ textContent }) => matchesSearch(textContent, value));
    const none = html`<p class="qz-quiet">${named.length > 0 ? 'No heading has this text.' : 'The headings of the document are listed here.'}</p>`;
    const search = searchField('Search headings', { value, write: filterTopics }, { id: 'qzTOCSearch' });
    const rows = found.map(({ textContent, dataset }) => row(textContent, dataset.num, dataset.id));
    // This row passes no id, which go takes as the top. It is gone as soon as something is
    // searched for.
    const top = hasTop && named.length > 0 && !value ? row('Top', '1') : nothing;
    render(html`${search}<div id="qzTOClisting" class="qz-scroll">${top}${found.length > 0 ? rows : none}</div>`, element);
  };
  // The first drawing comes before the opening, as the search input has to exist to get the focus.
  filterTopics('');
  if (openPopover(anchor, element)) element.querySelector('input')?.focus();
}
