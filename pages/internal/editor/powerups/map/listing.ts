import { html, nothing, type TemplateResult } from 'lit';
import type { PlanningSearch } from '../planning/PlanningSearch.ts';

interface Listed<Item> {
  readonly title: unknown;
  readonly search: PlanningSearch;
  readonly items: readonly Item[];
  nameOf(item: Item): string;
  readonly entry: (item: Item) => unknown;
  readonly whenEmpty: string;
}

/** What stands beside a map: its title, a search, and an entry for each thing on it. */
export function listPanel<Item>({ title, search, items, nameOf, entry, whenEmpty }: Listed<Item>): TemplateResult {
  const found = items.filter((item) => search.isFound(nameOf(item)));
  return html`<aside class="map-list">
    <header>${title}</header>
    ${items.length > 0 ? search.field() : nothing}
    <ul class="qz-scroll">
      ${found.length > 0 ? found.map(entry) : html`<li class="map-empty">${items.length > 0 ? 'Nothing found' : whenEmpty}</li>`}
    </ul>
  </aside>`;
}
