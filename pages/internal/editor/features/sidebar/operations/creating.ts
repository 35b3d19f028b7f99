/*
 * Each way of creating runs through one dialog controller, which asks back here for the spaces to
 * offer and hands over the new project to go to. What the dialog answers with matters only if this
 * page stays, and then the project's row is revealed in its group.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import type { DerezCreateController } from '#subjects/workspaces/create/DerezCreateController.ts';
import { QZ_WorkspaceDesktop } from '#subjects/workspaces/QZ_WorkspaceDesktop.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';
import { asSpace } from '../records.ts';

/** Creates projects in every way: from kits, templates and files, and from what is made elsewhere. */
export const projectCreatingOperations = {
  /** Offers this group first, or else that of the open project. `whenSure` runs before the window goes to the project. */
  async openCreateDialog(group?: string, whenSure?: () => Promise<unknown>): Promise<void> {
    const project = await (await this.creator(group, whenSure)).openCreateDialog();
    // The new project may already be taking this page away, as `goToNew` is not waited for.
    if (!project || this.bar.isLeaving) return;
    const home = this.listing.homeGroupOf(project.spaceId);
    if (home) this.revealProject(home, project.id);
  },

  // The group is settled once, here, while the places are listed anew whenever the dialog asks.
  async creator(group?: string, whenSure?: () => Promise<unknown>): Promise<DerezCreateController> {
    const gid = group ?? this.currentGroupId;
    const { DerezCreateController } = await keysWaitFor(import('#subjects/workspaces/create/DerezCreateController.ts'));
    return new DerezCreateController({
      spaces: () => this.placesFrom(gid),
      openSpace: () => null,
      takesAllAnywhere: true,
      openProject: async (project, key) => void this.goToNew(project, key, whenSure),
    });
  },

  async goToNew(project: QZ_Project, key?: string, whenSure?: () => Promise<unknown>): Promise<void> {
    // Set before leaving: `showAsOpen` makes a row from it when the listing has no copy of the
    // project yet.
    this.bar.next = project;
    const findAddress = () => QZ_WorkspaceDesktop.addressOf(project, { workspace: 'true' }, key);
    await this.leaveWith(() => this.bar.leaveFor(findAddress, undefined, whenSure));
  },

  placesFrom(gid: string | null): QZ_Atelion[] {
    const groups = this.listing.createTargets().map((target) => target.gid);
    // With targets a, b, c and gid b the order is b, a, c. A gid that is no target changes
    // nothing.
    const [first, others] = [groups.filter((each) => each === gid), groups.filter((each) => each !== gid)];
    // A group without a space drops out here.
    const spaces = [...first, ...others].flatMap((each) => this.listing.spaceOf(each) ?? []);
    const { company: clientid, username: creator } = QZ_UserSession.getUser();
    // `fetchSpaces` keeps built-in spaces out of the state, so this one is put together by hand.
    // It comes last, even for the group "default", and the answer is never empty.
    const own = { id: 'default', title: 'Default space', builtIn: true, permissionType: 'Owner' as const, clientid, creator };
    return [...spaces.map(asSpace), Object.assign(new QZ_Atelion(), own)];
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;
