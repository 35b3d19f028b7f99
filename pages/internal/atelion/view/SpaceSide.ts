/*
 * Draws the navigation beside the page: search, fixed entries, the list of workspaces and the
 * trash. Clicks and typing go to the workspace controller, whose state decides which row is marked
 * as current. The list is a long-lived element that `draw` only places; its items are set in
 * `afterDraw`, so the page has to call both. Rows can be dragged to change their order, and
 * projects can be dropped on a workspace to move them there.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { counted, countText } from '#common/utils/amounts.ts';
import { ctrl } from '#common/utils/platform.ts';
import { isDialogOpen } from '#common/widgets/dialog.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { LongList } from '#common/widgets/lists/long-list.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { spaceIcon } from '#subjects/workspaces/space-icon.ts';
import type { AtelionPage } from '../AtelionPage.ts';
import { type SpaceFilter, spaceFilters } from '../operations/listing.ts';
import { dragItems, placeBeside } from './drag.ts';

/** The side with the list of workspaces. */
export class SpaceSide {
  private readonly list: LongList<QZ_Atelion>;

  constructor(private readonly main: AtelionPage) {
    const { atelionController: atelion, lifetime } = main;
    // Listens on the whole window, so the shortcut works wherever focus is, until the page's
    // lifetime ends.
    addEventListener('keydown', focusSearch, { signal: lifetime });
    this.list = new LongList({ label: 'Spaces', key: ({ id }) => id, item: (space) => this.row(space) }, lifetime);
    dragItems(
      this.list,
      {
        // Answers a function instead of acting at once, so the new order is worked out from the
        // collection as it stands when that function runs.
        reorder: (space, target, side) => () =>
          void atelion.sortAtelionHandler(placeBeside(atelion.atelionCollection, space, target, side), space),
        receive(dragged, target) {
          // Undefined refuses the drop: what is dragged must be a project, and the controller must
          // allow moving it to this workspace.
          if (!(dragged instanceof QZ_Project) || !atelion.projectController.mayMove(dragged, target)) return undefined;
          return () => void atelion.projectController.moveProject(dragged, target);
        },
      },
      lifetime,
    );
  }

  /** `foot` is what the page puts under the list. */
  draw(foot: TemplateResult): TemplateResult {
    const { atelionController: atelion } = this.main;
    const { projectLabels: labels } = atelion;
    // Each change of the text goes to `searchEverything`, which waits for a pause in typing before
    // it asks the service.
    const search = { value: atelion.globalSearchText, write: (text: string) => atelion.searchEverything(text) };
    return html`<nav class="qz-side is-docked" aria-label="Spaces">
      <div class="qz-side-tools">
        ${searchField('Search everything', search, { id: 'search-everything', shortcut: ctrl('K') })}
      </div>
      <div class="qz-list">
        <button class="qz-row" aria-current=${atelion.isAtHome ? 'page' : nothing} @click=${() => atelion.openDashboardHome()}>
          ${icon('home')}Home
        </button>
        ${this.main.hvoController.drawLauncher()}
        <button class="qz-row" aria-current=${atelion.showsPersonas ? 'page' : nothing} @click=${() => atelion.openConceptBuilderListing()}>
          ${icon('users')}Rozuduv Edidoris<span class="qz-quiet qz-clip">AI colleagues</span>
        </button>
        <button class="qz-row" aria-current=${labels?.selectedLabel?.defaultLabel ? 'page' : nothing} @click=${() => labels?.selectLabel('all')}>
          ${icon('files')}All projects
        </button>
        <div class="qz-group-head is-label">
          <span class="qz-grow">${spaceFilters[atelion.currentFilterType].label}</span>
          <button class="qz-tool is-small" aria-label="Filter spaces" aria-haspopup="menu" @click=${this.openFilters}>${icon('filter-2')}</button>
          <button class="qz-tool is-small" aria-label="New space" @click=${() => atelion.createNewSpaceHandler()}>${icon('plus')}</button>
        </div>
      </div>
      <div class="qz-scroll dashboard-spaces">${this.list.element}${labels?.views.drawSide()}</div>
      <div class="qz-side-foot">${this.trashRow()}${foot}</div>
    </nav>`;
  }

  afterDraw(): void {
    this.list.items = this.main.atelionController.shownSpaces;
  }

  private trashRow(): unknown {
    const { atelionController: atelion } = this.main;
    const trash = atelion.getAtelion('trash');
    // An empty row keeps the place, so that nothing moves when the list comes.
    if (!trash) return html`<div class="qz-row" style="visibility: hidden"></div>`;
    // Adds deleted projects and deleted workspaces, so 3 and 2 show as 5; a count of zero is not
    // shown.
    const count = trash.projectsCount + trash.spaceDeletedCount;
    return html`<button class="qz-row" aria-current=${trash === atelion.openSpace ? 'page' : nothing} @click=${() => atelion.openAtelionHandler('trash')}>
      ${icon('trash')}Trash${count > 0 ? html`<span class="qz-count">${countText(count)}</span>` : nothing}
    </button>`;
  }

  private row(space: QZ_Atelion): TemplateResult {
    const { atelionController: atelion, HOME } = this.main;
    // At home no row is marked, even if a workspace is still selected. The comparison is by
    // object, so both sides must hold the same record.
    const isOpen = !HOME && space === atelion.selectedAtelion;
    const openOptions = (event: MouseEvent) => openMenu(event, atelion.optionsOf(space));
    const useKey = (event: KeyboardEvent) => {
      // F2 renames the focused workspace where the controller permits it.
      if (event.key === 'F2' && atelion.mayRename(space)) void atelion.renameSpaceHandler(space);
    };
    return html`<button
      class="qz-row is-tall"
      draggable="true"
      aria-current=${isOpen ? 'page' : nothing}
      @click=${() => atelion.openAtelionHandler(space.id)}
      @contextmenu=${openOptions}
      @keydown=${useKey}
    >
      ${spaceIcon(space)}<span class="qz-clip">${space.title}<small>${countsText(space)}</small></span>
    </button>`;
  }

  /**
   * An arrow function in a field, because the template passes it as a bare listener and it still
   * needs `this`.
   */
  private readonly openFilters = ({ currentTarget }: Event): void => {
    const { atelionController: atelion } = this.main;
    const hasDeleted = atelion.atelionCollection.some(spaceFilters.trash.admits);
    // The filter for deleted workspaces is offered only when at least one workspace in the
    // collection passes it.
    const filters = (Object.keys(spaceFilters) as SpaceFilter[]).filter((filter) => filter !== 'trash' || hasDeleted);
    const items = filters.map((filter) => ({
      label: spaceFilters[filter].label,
      checked: filter === atelion.currentFilterType,
      run: () => {
        atelion.filterSpace(filter);
        // The parent of the list element is the scrolling box. Going back to its top shows the
        // filtered list from its first row.
        this.list.element.parentElement?.scrollTo({ top: 0 });
      },
    }));
    openMenu(currentTarget as HTMLElement, items);
  };
}

function focusSearch(event: KeyboardEvent): void {
  // Lowercasing the key also admits Shift or Caps Lock. Either Ctrl or Meta will do, and an open
  // dialog keeps the shortcut from acting behind it.
  if (event.key.toLowerCase() !== 'k' || !(event.ctrlKey || event.metaKey) || isDialogOpen()) return;
  // Keeps the browser from using the same keys for itself.
  event.preventDefault();
  document.querySelector<HTMLInputElement>('#search-everything')?.select();
}

/** "6 members, 8 projects" */
export function countsText({ id, membersCount, projectsCount }: QZ_Atelion): string {
  const projects = counted(projectsCount, 'project');
  // The default workspace shows projects alone, such as "8 projects".
  return id === 'default' ? projects : `${counted(membersCount, 'member')}, ${projects}`;
}
