/*
 * Builds the menus and pickers of the sidebar from a project or space and the rights one has on
 * it. Entries are worked out at opening time; choosing one calls the controller, its bar or a
 * window of another subject. Conditions leave `false` in the list for what does not apply. The two
 * larger menus share a head with title and facts, and the icon and move pickers open at the same
 * anchor as the menu they are chosen from.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { dayText, formatAgo } from '#common/records/dates.ts';
import { counted } from '#common/utils/amounts.ts';
import { capitalizeWords } from '#common/utils/text.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { openNewProjectWindow } from '#subjects/files/file-windows.ts';
import { openSharing } from '#subjects/sharing/open.ts';
import { leaveItem } from '#subjects/workspaces/items.ts';
import { openPicker } from '../bar/picker.ts';
import type { QZ_WorkspaceSidebarController as Sidebar } from '../QZ_WorkspaceSidebarController.ts';
import { asProject, type SlimProject, type SlimSpace } from '../records.ts';
import type { RowContext } from '../SidebarListing.ts';
import { projectIcons } from './project-icons.ts';

export function openItemMenu(sidebar: Sidebar, anchor: HTMLElement, gid: string, project: SlimProject): void {
  // All rights come from the listing, for this project in this group; the menu itself decides none
  // of them by role.
  const context = sidebar.listing.rowContext(gid, project);
  const { isAdmin, canEdit, canRename, canMove, canLeave, isFavorite } = context;
  const { readonly, creator } = project;
  const isDrawing = project.projectType === 'uidrawing';
  // This goes by the group in the context, not by the `gid` passed in, which may be that of a list
  // such as `recents` or `favorites`.
  const isShared = context.gid !== 'private';
  // What stands for something in another tool has nothing to show to visitors.
  const hasLink = isShared && isAdmin && project.projectType !== 'thirdpartyapp';
  const items: MenuItem[] = [
    project.id !== sidebar.openId && { label: 'Open in new window', icon: 'external-link', run: () => sidebar.openRow(project, true) },
    {
      ...(isFavorite ? { label: 'Remove from favorites', icon: 'star-off' } : { label: 'Add to favorites', icon: 'star' }),
      // The new value is fixed when the menu opens, so it matches the label that was read.
      run: () => sidebar.setFavorite(project, !isFavorite),
    },
    canRename && { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => sidebar.startRename(gid, project) },
    canRename && { label: 'Change icon…', icon: 'mood-smile', run: () => openIconPicker(sidebar, anchor, project) },
    'line',
    !isShared && { label: 'Share…', icon: 'user-plus', run: () => sidebar.bar.openPrivateMove(anchor, asProject(project)) },
    isShared && {
      label: isAdmin ? 'Share…' : 'Members…',
      icon: 'user-plus',
      // Visitors without admin rights get the same window under the name of its members.
      run: () => openSharing({ project: recordOf(sidebar, project) }),
    },
    hasLink && { label: 'Public link…', icon: 'world', run: () => sidebar.openForBoard(project, 'boardLink') },
    isDrawing && isAdmin && { label: 'Send a copy…', icon: 'send', run: () => sidebar.openForBoard(project, 'sendCopy') },
    'line',
    isDrawing && canEdit && !canLeave && { label: 'Duplicate', icon: 'copy', run: () => sidebar.openForBoard(project, 'duplicate') },
    canMove && { label: 'Move to…', icon: 'folder-symlink', run: () => openMoveMenu(sidebar, anchor, context) },
    isDrawing &&
      isAdmin && {
        label: readonly ? 'Unlock' : 'Lock',
        icon: readonly ? 'lock-open' : 'lock',
        // The opposite of the state the label was made from: a locked board offers `Unlock` and
        // passes `false`.
        run: () => sidebar.setLocked(gid, project, !readonly),
      },
    'line',
    canLeave && { label: 'Remove from my list', icon: 'door-exit', danger: true, run: () => leaveItem(asProject(project)) },
    isAdmin && { label: 'Move to trash', icon: 'trash', danger: true, run: () => sidebar.trashProject(project) },
  ];
  // Facts that are missing, such as an unknown creator, are dropped in `summary`.
  const head = summary(project.title, nothing, { 'Created by': QZ_UserSession.isUser(creator) ? 'You' : creator, ...times(project) });
  openMenu(anchor, items, { head });
}

/** The window goes by its own record of the open project, so who shares it changes that one. */
const recordOf = (sidebar: Sidebar, project: SlimProject) =>
  (project.id === sidebar.openId && sidebar.editor.projectObj) || asProject(project);

/**
 * An empty role is the owner, who can transfer or delete the space; everybody else can leave it
 * instead. Admins share the entries for the public link and renaming with the owner.
 */
export function openSpaceMenu(sidebar: Sidebar, anchor: HTMLElement, gid: string, space: SlimSpace): void {
  const { role, canCreate } = space;
  const isAdmin = role === '' || role === 'Admin';
  // Gives back a handler, so that the settings open at the view named in the entry once it is
  // chosen. The type of the views is taken from the controller's method and follows it.
  const settings = (view: Parameters<Sidebar['openSpaceSettings']>[1]) => () => sidebar.openSpaceSettings(space, view);
  const items: MenuItem[] = [
    { label: isAdmin ? 'Share…' : 'Members…', icon: 'user-plus', run: () => sidebar.openSpaceShare(space) },
    { label: 'Copy member link', icon: 'link', run: () => sidebar.copyMemberLink(space) },
    isAdmin && { label: 'Public link…', icon: 'world', run: settings('link') },
    'line',
    isAdmin && { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => sidebar.startSpaceRename(gid) },
    canCreate && { label: 'New project…', icon: 'template', run: () => sidebar.openCreateDialog(gid) },
    canCreate && { label: 'Import a file…', icon: 'file-import', run: () => sidebar.importProjectFile(gid, space) },
    canCreate && { label: 'Upload design files…', icon: 'upload', run: () => sidebar.uploadDesignFiles(gid, space) },
    { label: 'Activity', icon: 'activity', run: settings('activity') },
    role === '' && { label: 'Transfer ownership…', icon: 'crown', run: settings('owner') },
    'line',
    role === ''
      ? { label: 'Delete space…', icon: 'trash', danger: true, run: settings('delete') }
      : { label: 'Leave space…', icon: 'door-exit', danger: true, run: settings('leave') },
  ];
  const rows = sidebar.state.items[gid] ?? [];
  // Once the rows are fetched, their number counts; before that the one in the record of the space
  // has to do. With 12 in the record and 14 fetched rows the head says 14.
  const boards = sidebar.fetched.has(gid) ? rows.length : space.boards;
  // One more than the record says: 3 members there read as 4, and 0 as 1.
  const about = html`<p class="qz-quiet">${role || 'You own this space'}<br />${counted(boards, 'Board')} · ${counted(space.members + 1, 'Member')}</p>`;
  // The latest change of the space or of a board in it: 100 for the space with rows of 90 and 250
  // gives 250. Without loaded rows the time of the space is left.
  const updated = Math.max(space.updated, ...rows.map((row) => row.updated));
  openMenu(anchor, items, { head: summary(space.title, about, times({ ...space, updated })) });
}

export function openIconPicker(sidebar: Sidebar, anchor: HTMLElement, project: SlimProject): void {
  // The stored value is the id, not the name of the glyph, so a glyph can be exchanged without
  // touching projects. `replace` changes just the first hyphen, which is enough as long as no id
  // has two.
  const choices = Object.entries(projectIcons).map(([id, icon]) => ({
    label: capitalizeWords(id.replace('-', ' ')),
    icon,
    isCurrent: id === project.icon,
    run: () => sidebar.setProjectIcon(project, id),
  }));
  // Reset stores an empty id, with which `rowIcon` falls back to the icon of the project's kind.
  // Without an icon of its own there is nothing to reset.
  const extra = project.icon ? { label: 'Reset', run: () => sidebar.setProjectIcon(project, '') } : undefined;
  openPicker(anchor, choices, { title: 'Icon', search: 'Search icons', columns: 8, extra });
}

function openMoveMenu(sidebar: Sidebar, anchor: HTMLElement, context: RowContext): void {
  // The listing decides which groups can take the project. With none, the picker shows its `none`
  // text.
  const choices = sidebar.listing.moveTargets(context).map((target) => ({
    label: target.title,
    icon: target.gid === 'private' ? ('lock' as const) : ('layout-grid' as const),
    run: () => sidebar.moveProject(context.project, target),
  }));
  openPicker(anchor, choices, { title: 'Move to', search: 'Search spaces', none: 'You have no space to move it to yet.' });
}

export function openFileMenu({ currentTarget }: Event): void {
  // Serves as the click listener itself, so the button is read from the event while it is being
  // handled.
  openMenu(currentTarget as HTMLElement, [
    { label: 'Board file', icon: 'sticker-2', run: () => openNewProjectWindow('board', '') },
    { label: 'Wireframe file', icon: 'layout', run: () => openNewProjectWindow('wire', 'featured') },
  ]);
}

/**
 * A time of 0 is an unknown one and becomes null; otherwise the head would show a date in 1970.
 */
const times = ({ created, updated }: { created: number; updated: number }) => ({
  Created: created ? dayText(new Date(created)) : null,
  Updated: updated ? formatAgo(new Date(updated)) : null,
});

function summary(title: string, about: unknown, facts: Record<string, string | null>): TemplateResult {
  // Facts without a value lose their name as well, so no empty line is left in the list.
  const known = Object.entries(facts).filter(([, value]) => value);
  return html`<div class="qz-menu-head qzWSSummary">
    <strong>${title}</strong>${about}
    <dl>${known.map(([name, value]) => html`<dt>${name}</dt><dd class="qz-clip">${value}</dd>`)}</dl>
  </div>`;
}
