/*
 * Puts the whole sidebar together: tools, groups in a scrolling list, and the foot with local
 * files and the account. Each drawing first collects the groups, then tells `visibleRows` where
 * they begin, and then draws them from the top, since positions are added up on the way. The arrow
 * keys work on the elements that came out of this, not on the data.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { type IconName, icon } from '#common/icons.ts';
import { rows } from '#common/templates.ts';
import { keepKeysFromCanvas } from '#common/widgets/canvas-focus.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { projectIconOf } from '#subjects/project-icon.ts';
import type { QZ_WorkspaceSidebarController as Sidebar } from '../QZ_WorkspaceSidebarController.ts';
import { type GroupView, matchingRows } from '../SidebarListing.ts';
import type { TrashItem } from '../SidebarState.ts';
import { accountBlock } from './account.ts';
import { automationsGroup } from './automations.ts';
import { group, groupHead, note, rowButton } from './group.ts';
import { openFileMenu } from './menus.ts';

export function sidebarView(sidebar: Sidebar): TemplateResult {
  const { listing, query } = sidebar;
  // Groups for which the listing has no context drop out here, so the counts below see only what
  // is shown.
  const views = (gids: string[]) => gids.flatMap((gid) => listing.groupContext(gid, query) ?? []);
  const draw = (groups: GroupView[]) => {
    // Each call moves the position on for the next group, so it has to happen once per group and
    // in the order on the screen. `own` is drawn before `spaces` for the same reason.
    const drawn = groups.map((view) => ({ view, entries: sidebar.visibleRows.entriesOf(view) }));
    return repeat(
      drawn,
      ({ view }) => view.gid,
      ({ view, entries }) => group(sidebar, view, entries),
    );
  };
  // Nobody needs empty favourites.
  const lists = ['recents', ...(listing.state.items.favorites?.length ? ['favorites'] : [])];
  const [own, spaces, trash] = [views([...lists, 'private']), views([...listing.spaceGroups, 'default']), trashGroup(sidebar)];
  const { automations, expanded } = listing.state;
  // The same conditions under which `automationsGroup` shows its rows; if they differed, the
  // positions of all groups below would be off.
  const listsAutomations = !query && expanded.automations && sidebar.editor.hasFeature('qz_automationsHost');
  const rowsAbove = listsAutomations ? (automations?.length ?? 0) : 0;
  // Has to come before the first `draw`, as it resets the position: 5 automations above make the
  // groups begin at 5 × 29 = 145 pixels. The open, the opening and the revealed project are drawn
  // even far from the view, so that they can be found in the page.
  sidebar.visibleRows.begin([...own, ...spaces], [sidebar.openId, sidebar.opening, sidebar.revealTarget?.id], rowsAbove);
  // The trash counts as a match too, so the note appears only when nothing at all is left.
  const isUnmatched = own.length + spaces.length === 0 && trash === nothing;
  return html`<div class="qzWSInner" @keydown=${(event: KeyboardEvent) => useKey(sidebar, event)}>
    <div class="qz-side-tools qz-line">
      ${searchField('Search by name', { value: sidebar.search, write: (text) => sidebar.searchFor(text) })}
      <button class="qz-tool" aria-label="New board" @click=${() => sidebar.createBoard()}>${icon('plus')}</button>
      <button class="qz-tool" aria-label="New project…" data-tooltip aria-haspopup="dialog" @click=${() => sidebar.openCreateDialog()}>${icon('template')}</button>
    </div>
    ${sidebar.live.draw()}
    <nav class="qz-scroll qz-list qzWSBody" aria-label="Spaces and boards">
      ${automationsGroup(sidebar)}${draw(own)}${query && spaces.length === 0 ? nothing : spacesHead(sidebar)}${draw(spaces)}${trash}
      ${isUnmatched ? note('No matches') : nothing}
    </nav>
    <div class="qz-side-foot qzWSFoot">${fileSection(sidebar)}${accountBlock(sidebar)}</div>
  </div>`;
}

function spacesHead(sidebar: Sidebar): TemplateResult {
  // Label and glyph name what the next press does, not the present state.
  const [label, glyph]: [string, IconName] = sidebar.expandsSpaces ? ['Expand spaces', 'selector'] : ['Collapse all spaces', 'fold'];
  const toggle = html`<button class="qz-tool is-small" aria-label=${label} @click=${() => sidebar.toggleSpaces()}>${icon(glyph)}</button>`;
  return html`<div class="qz-group-head is-label">
    <span class="qz-grow">Spaces</span>${sidebar.state.spaces.length > 0 ? toggle : nothing}
    <button class="qz-tool is-small" aria-label="New space" @click=${() => sidebar.newSpace()}>${icon('plus')}</button>
  </div>`;
}

function trashGroup(sidebar: Sidebar): TemplateResult | typeof nothing {
  const { trashItems, query, state } = sidebar;
  const { trashTitle: title } = state;
  // Items that are not loaded yet count as none here; `trashItems` itself tells the two apart
  // further down.
  const items = matchingRows(title, trashItems ?? [], query);
  // A search unfolds the trash exactly when something in it matches, whatever was stored. Without
  // one the stored state holds.
  const expanded = query ? items.length > 0 : Boolean(state.expanded.trash);
  if (!title || (query && !expanded)) return nothing;
  const row = (item: TrashItem) => html`<div class="qz-row qzWSItem is-trashed">
    ${icon(item.kind === 'space' ? 'folder' : projectIconOf(item.project))}<span class="qz-clip qz-grow">${item.title}</span>
    ${rowButton(`Restore ${item.title}`, 'restore', () => sidebar.restoreTrashItem(item))}
    ${rowButton(`Delete ${item.title} forever`, 'trash', () => sidebar.deleteTrashItem(item))}
  </div>`;
  // The rows are drawn without `visibleRows`, so all of them are there. Their titles are no
  // buttons, and the arrow keys stop just at the head.
  const content = items.length > 0 ? rows(items, row) : note(trashItems ? 'The trash is empty' : 'Loading…');
  return html`<section class="qzWSGroup is-trash">${groupHead(sidebar, { gid: 'trash', title, expanded })}${expanded ? content : nothing}</section>`;
}

/**
 * Offline, icon and text change, but opening and creating files stay as they are.
 */
function fileSection({ bar }: Sidebar): TemplateResult {
  return html`<div id="qzWSFileMode" class="qz-group-head" role="group" aria-label="Local files">
    ${icon(qz_main.OFFLINE ? 'wifi-off' : 'file')}<span class="qz-grow qz-clip">${qz_main.OFFLINE ? 'Offline: local files only' : 'Local files'}</span>
    <button id="qzWSOpenFileBtn" class="qz-tool is-small" aria-label="Open file" @click=${() => bar.openFile()}>${icon('folder-open')}</button>
    <button id="qzWSNewFileBtn" class="qz-tool is-small" aria-label="New file" aria-haspopup="menu" @click=${openFileMenu}>${icon('plus')}</button>
  </div>`;
}

/** The arrows go from the search field through the heads and rows; Enter in the field opens the first match. */
function useKey(sidebar: Sidebar, event: KeyboardEvent): void {
  // Read anew at each key, in the order of the page, with the search field first. Rows left out by
  // `visibleRows` are no stops until they are drawn.
  const stops = [...sidebar.element.querySelectorAll<HTMLElement>('input[type="search"], .qzWSGroupTitle, .qzWSItemTitle')];
  const at = stops.indexOf(event.target as HTMLElement);
  // After a click on a button beside a row, as for its menu, the keys belong to the canvas.
  if (at < 0 && event.target instanceof HTMLButtonElement) return;
  // As from any side, it leads to the canvas.
  if (at > 0 && event.key === 'Escape') return;
  keepKeysFromCanvas(event);
  // Undefined for other keys, which then end at the check below.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  // The group of automations is gone during a search, so the first title is that of a project. It
  // is drawn even when scrolled far away.
  if (at === 0 && event.key === 'Enter' && sidebar.query) sidebar.list.querySelector<HTMLElement>('.qzWSItemTitle')?.click();
  // With Alt held, the arrows keep their usual meaning.
  if (at < 0 || !step || event.altKey) return;
  // Otherwise the list would scroll as well, or the caret in the field would move.
  event.preventDefault();
  // Beyond either end there is no stop, and the focus stays where it is.
  stops[at + step]?.focus();
}
