/*
 * Carries out what the dashboard offers for a workspace as a whole, from making and renaming it to
 * its icon, settings and section order. optionsOf decides by role and ownership which commands the
 * menu holds, and their handlers are mostly methods here. Dialogs and the workspace module are
 * imported when they are first needed. A change that other members must see is saved first and
 * then sent over the channel.
 */
import { QZ_AtelionManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { askText } from '#common/widgets/questions.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { openSharing } from '#subjects/sharing/open.ts';
import type { SettingsView } from '#subjects/space-settings/QZ_SpaceSettingsHost.ts';
import type { AtelionController } from '../AtelionController.ts';
import { sectionsOf } from '../sections.ts';

/**
 * The module is loaded once; later calls get the same one.
 */
const spaces = () => import('#subjects/workspaces/spaces.ts');

/** Manages a workspace as a whole, as the dashboard offers it. */
export const managingOperations = {
  async createNewSpaceHandler(): Promise<void> {
    const answer = await (await keysWaitFor(import('#subjects/workspaces/decoration/cover-dialog.ts'))).askNewSpace();
    // A cancelled dialog gives no answer and makes nothing. createSpaceServer rejects, so the user
    // is told here.
    if (answer) await this.createSpaceServer(answer.title, answer.coverArt).catch(tellProblem);
  },

  /** Makes a workspace, which stands first in the list, and opens it; rejects with the reason. */
  async createSpaceServer(title: string, coverArt?: string): Promise<QZ_Atelion> {
    const space = await (await spaces()).createSpace(title, coverArt);
    // Opening goes first in the array for a reason: it runs up to its first wait, and so calls
    // searchEverything(''), before sorting looks at the search text. Sorting refuses while a
    // search or another filter than 'all' is set. It numbers the list from 0 as it stands, and
    // without a moved workspace tells no other dashboard.
    await Promise.all([this.openAtelionHandler(space.id), this.sortAtelionHandler(this.atelionCollection)]);
    return space;
  },

  /** What the menu of a workspace offers. */
  optionsOf(space: QZ_Atelion): MenuItem[] {
    if (space.builtIn || space.isdeleted) return [];
    // Ownership goes by company, management by role: an Admin from another company may rename the
    // workspace but can only leave it, not trash it.
    const isOwned = space.clientid === QZ_UserSession.getUser().company;
    const mayManage = this.mayRename(space);
    const run = (name: 'leaveSpace' | 'trashSpace') => async () => (await spaces())[name](space);
    // Entries that do not apply stay in the array as false.
    return [
      mayManage && { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => void this.renameSpaceHandler(space) },
      mayManage && { label: 'Change cover…', icon: 'photo', run: () => void this.coverController.coverArtModalShow(space) },
      mayManage && { label: space.icon ? 'Change icon…' : 'Add icon…', icon: 'mood-smile', run: () => void this.openIconDialog(space) },
      { label: mayManage ? 'Share…' : 'Members…', icon: 'user-plus', run: () => void openSharing({ space }) },
      { label: 'Settings…', icon: 'settings', run: () => void this.openSettings(space, 'rename') },
      isOwned && { label: 'Change ownership…', icon: 'crown', run: () => void this.openSettings(space, 'owner') },
      'line',
      !isOwned && { label: 'Leave space', icon: 'door-exit', danger: true, run: run('leaveSpace') },
      isOwned && { label: 'Move to trash', icon: 'trash', danger: true, run: run('trashSpace') },
    ];
  },

  mayRename({ builtIn, isdeleted, permissionType }: QZ_Atelion): boolean {
    return !builtIn && !isdeleted && (permissionType === 'Owner' || permissionType === 'Admin');
  },

  /** The ids of the members who are told of a change in a workspace whose items are loaded. */
  getRTCCollaboratorList({ collaborators = [] }: QZ_Atelion): string[] {
    // Empty as long as the collaborators are not loaded, so nobody would be told.
    return collaborators.map(({ userid }) => userid);
  },

  /** Puts the second section of the open workspace first, for all its members. */
  async saveSectionSorting(): Promise<void> {
    const { selectedAtelion: space, main } = this;
    if (!space) return;
    // map makes a new array, so reverse leaves the result of sectionsOf as it was. Codes a and b
    // are saved as 'b,a'.
    const sections = sectionsOf(space)
      .map(({ code }) => code)
      .reverse()
      .join(',');
    try {
      await QZ_AtelionManager.updateSpaceSections(QZ_UserSession.getUser(), space.id, space.clientid, sections);
      // Set only once the service has taken it, so a failure leaves the old order on show. It must
      // precede the notice, which carries this record and from which the other windows copy
      // sections.
      space.sections = sections;
      main.dashboardRtcController.atelionSync('atelion_sectionsort', { space, collaborators: this.getRTCCollaboratorList(space) });
    } catch (error) {
      tellProblem(error);
    }
  },

  async renameSpaceHandler(space: QZ_Atelion): Promise<void> {
    const title = await askText('Rename space', { label: 'Name', value: space.title, action: 'Rename', longest: longestTitle });
    // No title, as after cancelling, changes nothing.
    if (title) await (await spaces()).renameSpace(space, title);
  },

  async openIconDialog(space: QZ_Atelion): Promise<void> {
    await (await import('#subjects/workspaces/decoration/icon-dialog.ts')).openIconDialog(space);
  },

  async openSettings(space: QZ_Atelion, view: SettingsView): Promise<void> {
    const { QZ_SpaceSettingsHost } = await import('#subjects/space-settings/QZ_SpaceSettingsHost.ts');
    // Reads the list at each call, so the settings never open an item that has gone since. Without
    // loaded items nothing is found.
    const find = (id: string) => space.projects?.find((item) => item.id === id);
    const open = (id: string) => {
      const project = find(id);
      if (project) void this.projectController.openProject(project);
    };
    await QZ_SpaceSettingsHost.open(space, view, { has: (id) => find(id) !== undefined, open });
  },
} satisfies ThisType<AtelionController>;
