import { html, nothing, type TemplateResult } from 'lit';
import type { Search } from '../planning/Search.ts';

/** What stands beside a map: its title, a search, and an entry for each thing on it. */
export const listPanel = (title: unknown, search: Search, entries: readonly unknown[], whenEmpty: string): TemplateResult =>
  html`<aside class="map-list">
    <header>${title}</header>
    ${entries.length > 0 ? search.field() : nothing}
    <ul class="qz-scroll">
      ${entries.length > 0 ? entries : html`<li class="map-empty">${whenEmpty}</li>`}
    </ul>
  </aside>`;
