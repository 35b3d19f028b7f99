import { html, nothing, render, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { logo } from '#common/logo.ts';
import { toggleButton } from '#common/widgets/fields/choices.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import type { PublicSpace } from '#contract/records/SharingRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import { projectIconOf } from '#subjects/project-icon.ts';
import { itemLinkURL } from '#subjects/sharing/addresses.ts';

type PublicProject = PublicSpace['boards'][number];

const HIDDEN_KEY = 'qzPublicSpaceHidden';
const narrow = matchMedia('(max-width: 700px)');

/** A public workspace in a visitor's browser: its public projects at the side, and the one that the address names in a frame. */
export class PublicSpacePage {
  private readonly projects: PublicProject[];
  private shown?: PublicProject;
  private query = '';
  private isOpen = tried(() => localStorage.getItem(HIDDEN_KEY)) !== 'yes';
  /** Whether the list is open on a narrow screen, where it lies above the project: it is until one is picked. */
  private isExpanded = false;

  constructor(
    private readonly space: PublicSpace,
    private readonly element: HTMLElement,
    lifetime: AbortSignal,
  ) {
    this.projects = space.boards.filter((project) => /^https?:/.test(itemLinkURL(project)));
    document.title = space.title;
    addEventListener('hashchange', () => this.openFromHash(), { signal: lifetime });
    this.openFromHash();
  }

  private openFromHash(): void {
    const id = tried(() => decodeURIComponent(location.hash.slice(1)));
    const picked = this.projects.find((project) => project.id === id);
    this.shown = picked ?? this.projects[0];
    this.setExpanded(!picked);
  }

  private setExpanded(isExpanded: boolean): void {
    this.isExpanded = isExpanded;
    render(this.layout(), this.element);
  }

  private setOpen(isOpen: boolean): void {
    if (!narrow.matches) {
      this.isOpen = isOpen;
      tried(() => localStorage.setItem(HIDDEN_KEY, isOpen ? 'no' : 'yes'));
    }
    this.setExpanded(isOpen);
  }

  private layout(): TemplateResult {
    const { shown, projects, isOpen, isExpanded } = this;
    const term = this.query.trim();
    const found = projects.filter(({ title }) => matchesSearch(title, term));
    const search = (text: string) => {
      this.query = text;
      this.setExpanded(isExpanded || text.trim() !== '');
    };
    const row = (project: PublicProject) =>
      html`<a class="qz-row" href="#${encodeURIComponent(project.id)}" aria-current=${project === shown ? 'page' : nothing}>
        ${icon(projectIconOf(project))}<span class="qz-clip">${project.title || 'Untitled'}</span>
      </a>`;
    const note = html`<p class="qz-quiet" role="status">${projects.length === 0 ? 'No public boards yet' : 'No matching boards'}</p>`;
    const fold = { value: narrow.matches ? isExpanded : isOpen, write: (isOn: boolean) => this.setOpen(isOn) };
    // A new frame for each project leaves the history to the address of this page.
    const frame = shown && keyed(shown.id, html`<iframe aria-label=${shown.title} src=${itemLinkURL(shown)} allowfullscreen></iframe>`);
    return html`<div class="public-space ${isOpen ? 'is-open' : ''} ${isExpanded ? 'is-expanded' : ''}">
      <aside>
        <header>${logo}<h1 class="qz-heading qz-clip qz-grow">${this.space.title}</h1>${toggleButton('Boards', fold, 'layout-sidebar-left-collapse')}</header>
        ${searchField('Search by name', { value: this.query, write: search })}
        <nav class="qz-scroll" aria-label="Boards">${found.length > 0 ? found.map(row) : note}</nav>
      </aside>
      <main>${frame}</main>
    </div>`;
  }
}

/** A browser may refuse its storage, and an address may be mistyped. */
function tried<Value>(use: () => Value): Value | undefined {
  try {
    return use();
  } catch {
    return undefined;
  }
}
