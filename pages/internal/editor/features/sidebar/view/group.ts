/*
 * Draws a group of the sidebar: its head, the rows or gaps that `VisibleRows` chose, and the notes
 * in place of rows. Handlers call the controller, and what it keeps, such as `renaming`, `opening`
 * and `pressed`, decides at the next drawing how a row looks. Heads and rows share the rename
 * field and the right click that presses their menu button. The trash borrows the head alone.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { guard } from 'lit/directives/guard.js';
import { ref } from 'lit/directives/ref.js';
import { repeat } from 'lit/directives/repeat.js';
import { type IconName, icon } from '#common/icons.ts';
import { startTyping } from '#common/templates.ts';
import { leaveControl } from '#common/widgets/canvas-focus.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { pressOf } from '../handoff.ts';
import type { QZ_WorkspaceSidebarController as Sidebar } from '../QZ_WorkspaceSidebarController.ts';
import type { SlimProject } from '../records.ts';
import { ALWAYS_LOADED, type GroupView } from '../SidebarListing.ts';
import { openIconPicker, openItemMenu, openSpaceMenu } from './menus.ts';
import { rowIcon } from './project-icons.ts';
import type { RowEntry } from './VisibleRows.ts';

/** The entries are its rows, of which a long list leaves some out. */
export function group(sidebar: Sidebar, view: GroupView, entries: readonly RowEntry<SlimProject>[]): TemplateResult {
  const { gid, items, expanded, loading } = view;
  const [first] = items;
  const isImporting = sidebar.importing === gid;
  // Rows go by their id, so focus and elements stay with a project when it moves. Gaps have no id
  // and go by the place of their first row.
  const drawn = repeat(
    entries,
    (entry) => ('row' in entry ? entry.row.id : entry.index),
    (entry) => ('row' in entry ? itemRow(sidebar, gid, entry.row) : html`<div style="height: ${entry.height}px"></div>`),
  );
  // The list counts drawn elements, the controller wants places in the whole group. With row 0, a
  // gap for rows 1 to 49 and row 50 drawn, the element at 2 is place 50.
  const placeOf = (at: number) => entries[at]?.index ?? 0;
  const reorder = (from: number, to: number) => void sidebar.reorderProject(gid, placeOf(from), placeOf(to));
  // The first row answers for the whole group. During a search there is no sorting, as the places
  // would be those among the matches.
  const canSort = first && !sidebar.query && sidebar.listing.rowContext(gid, first).canSort;
  return html`<section class="qzWSGroup">
    ${groupHead(sidebar, view)}
    ${isImporting ? html`<p class="qzWSNote" role="status"><i class="qz-spinner"></i>Importing…</p>` : nothing}
    ${canSort ? html`<div ${sortable(reorder, { handle: '.qzWSItemTitle' })}>${drawn}</div>` : html`<div>${drawn}</div>`}
    ${expanded && !first && !isImporting ? note(loading ? 'Loading…' : 'No boards yet') : nothing}
  </section>`;
}

export function groupHead(sidebar: Sidebar, { gid, title, expanded }: Pick<GroupView, 'gid' | 'title' | 'expanded'>): TemplateResult {
  // Other groups, such as `private` or `trash`, have no space here, and so neither renaming nor a
  // menu.
  const space = gid.startsWith('space:') ? sidebar.listing.spaceOf(gid) : null;
  const canRename = space !== null && (space.role === '' || space.role === 'Admin');
  const chevron = icon(expanded ? 'chevron-down' : 'chevron-right');
  // A `renaming` without an id means the head; with one it means a row of this group, and the head
  // is drawn as usual.
  if (space && sidebar.renaming?.gid === gid && !sidebar.renaming.id)
    return html`<div class="qz-row qzWSGroupRow">${chevron}${renameField(sidebar, title, (typed) => sidebar.renameSpace(space, typed))}</div>`;

  const fold = ({ currentTarget }: Event) => {
    sidebar.toggleGroup(gid);
    leaveControl(currentTarget);
  };
  const rename = () => canRename && sidebar.startSpaceRename(gid);
  // F2 works while the title has the focus and, like the double click, does nothing where the role
  // does not allow renaming.
  const useKey = ({ key }: KeyboardEvent) => key === 'F2' && rename();
  // Unfolded, the row of the project itself is marked.
  const hidesOpen = !expanded && !sidebar.leftFor && sidebar.openId !== '' && gid === sidebar.currentGroupId;
  return html`<div class="qz-row qzWSGroupRow" data-gid=${gid} aria-current=${hidesOpen || nothing} @contextmenu=${pressMenuButton}>
    <button class="qzWSGroupTitle" aria-expanded=${expanded} @click=${fold} @dblclick=${rename} @keydown=${useKey}>${chevron}<span class="qz-clip">${title}</span></button>
    ${space?.role ? html`<span class="qz-tag">${space.role}</span>` : nothing}
    ${space ? rowButton(`Options of ${title}`, 'dots', (button) => openSpaceMenu(sidebar, button, gid, space), 'menu') : nothing}
    ${gid === 'private' || space?.canCreate ? rowButton(`New board in ${title}`, 'plus', () => sidebar.createBoard(gid)) : nothing}
  </div>`;
}

function itemRow(sidebar: Sidebar, gid: string, project: SlimProject): TemplateResult {
  const { id, title, readonly } = project;
  const { canRename } = sidebar.listing.rowContext(gid, project);
  // A project on its way to being opened takes the mark at once: with `a` open and `b` opening,
  // just `b` has it. While an automation is shown, the open project loses it.
  const isActive = id === (sidebar.opening || (sidebar.shownAutomation === null ? sidebar.openId : ''));
  const picture = icon(rowIcon(project));
  const pick = ({ currentTarget }: Event) => openIconPicker(sidebar, currentTarget as HTMLElement, project);
  const rename = () => sidebar.startRename(gid, project);
  const expect = (event: PointerEvent) => {
    // Just the main button announces an opening; a right press is for the menu.
    if (event.button !== 0) return;
    sidebar.stopOpening();
    sidebar.pressBegan = pressOf(event).at;
    // The project that is open already needs no preparation.
    if (id !== sidebar.openId) void sidebar.expectRow(project);
  };
  const open = (event: MouseEvent) => {
    sidebar.openItem(event, gid, project);
    leaveControl(event.currentTarget);
  };
  const name =
    sidebar.renaming?.gid === gid && sidebar.renaming.id === id
      ? renameField(sidebar, title, (typed) => sidebar.renameProject(project, typed))
      : html`<button class="qzWSItemTitle" @pointerdown=${expect} @click=${open} @dblclick=${rename} @keydown=${({ key }: KeyboardEvent) => key === 'F2' && rename()}>
          <span class="qz-clip">${title}</span>${readonly ? html`<span role="img" aria-label="Locked">${icon('lock')}</span>` : nothing}
        </button>`;
  // As with renaming, just the row in the group where it was pressed shows it, not its twins
  // elsewhere.
  const pressed = sidebar.pressed?.gid === gid && sidebar.pressed.id === id ? sidebar.pressed : null;
  const look = pressed && (pressed.isByKey ? 'is-pressed is-by-key' : 'is-pressed');
  // A project in several groups would be the current page more than once, so its rows in the
  // `ALWAYS_LOADED` groups get the plainer value.
  const current = ALWAYS_LOADED.includes(gid) ? 'true' : 'page';
  return html`<div class="qz-row qzWSItem ${look ?? ''}" data-gid=${gid} data-id=${id} aria-current=${isActive ? current : nothing} @contextmenu=${pressMenuButton}>
    ${
      canRename
        ? html`<button class="qz-tool is-small qzWSItemIconEdit" tabindex="-1" aria-label="Change icon" aria-haspopup="dialog" @click=${pick}>${picture}</button>`
        : picture
    }
    ${name}${rowButton(`Options of ${title}`, 'dots', (button) => openItemMenu(sidebar, button, gid, project), 'menu')}
  </div>`;
}

/** A button in a row, which shows while the row has the pointer or the focus. */
export function rowButton(label: string, name: IconName, press: (button: HTMLElement) => unknown, opens?: 'menu'): TemplateResult {
  const click = ({ currentTarget }: Event) => press(currentTarget as HTMLElement);
  return html`<button class="qz-tool is-small qzWSRowBtn" aria-label=${label} aria-haspopup=${opens ?? nothing} @click=${click}>${icon(name)}</button>`;
}

export const note = (text: string): TemplateResult => html`<p class="qzWSNote">${text}</p>`;

function pressMenuButton(event: MouseEvent): void {
  // In the rename field the browser's own menu stays, with paste and the like.
  if (event.target instanceof HTMLInputElement) return;
  event.preventDefault();
  const button = (event.currentTarget as Element).querySelector<HTMLElement>('[aria-haspopup="menu"]');
  // The button is hidden until its row has the pointer or the focus, and a menu could not open beside it.
  button?.focus();
  button?.click();
}

/**
 * Enter and leaving the field save, Escape does not. An empty or unchanged title is none. Where somebody else changes it meanwhile, the field
 * stays as it is: what one types replaces the selected title.
 */
function renameField(sidebar: Sidebar, title: string, save: (typed: string) => unknown): TemplateResult {
  const finish = (field: HTMLInputElement, isSaved: boolean) => {
    if (!sidebar.renaming) return;
    // This has to come before any drawing: when the field is removed, its blur calls `finish`
    // again, which must find nothing left to do. Otherwise Escape could end in a save.
    sidebar.renaming = null;
    const typed = field.value.trim();
    // `defaultValue` is the title from when the field appeared. Spaces around it make no change: `
    // Plan ` for `Plan` is not saved.
    if (isSaved && typed && typed !== field.defaultValue) void save(typed);
    sidebar.redraw();
  };
  const useKey = (event: KeyboardEvent) => {
    // The handler of the whole sidebar would otherwise take the arrows and Enter as its own.
    event.stopPropagation();
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    const field = event.target as HTMLInputElement;
    // Looked up while the field is still in the page, since the rendering below takes it out. For
    // a project this is its row, for a space the whole section.
    const section = field.closest('.qzWSItem, .qzWSGroup');
    finish(field, event.key === 'Enter');
    // The title button has to be there again before it can have the focus, so this cannot wait for
    // the redraw that `finish` asked for.
    sidebar.renderNow();
    section?.querySelector<HTMLElement>('.qzWSGroupTitle, .qzWSItemTitle')?.focus();
  };
  const leave = ({ target }: Event) => finish(target as HTMLInputElement, true);
  // The guard without dependencies keeps the first title for as long as the field is there, so a
  // redraw overwrites neither the text nor the value it is compared with.
  return html`<input class="qzWSRenameInput" aria-label="Name" maxlength=${longestTitle} spellcheck="false" value=${guard([], () => title)} ${ref(startTyping)} @keydown=${useKey} @blur=${leave} />`;
}
