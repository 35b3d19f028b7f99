/*
 * Maps the calls on workspaces to the stores of spaces and projects. Calls wrapped in signedIn
 * need just a user and leave it to the stores what that user sees; those in inSpace also name the
 * least role and receive the workspace already looked up.
 */
import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { mostListed } from '#contract/records/LabelRecord.ts';
import { mostFoundPages } from '#contract/records/ProjectRecord.ts';
import { answer, inSpace, type Manager, signedIn } from '../base/manager.ts';
import { findPages } from './projects/find-pages.ts';

/**
 * The limit when only recent projects are asked for; otherwise mostListed applies.
 */
const recentLength = 12;

export default {
  calls: {
    QZ_AtelionManager: answer(QZ_AtelionManager, {
      create: signedIn(({ service, user }, { space }) => service.spaces.create(user, space)),
      getAtelionData: signedIn(({ service, user }, { spaceId }) => {
        // A workspace that this user cannot find gives null here, where inSpace or caller.space
        // would refuse the call.
        const space = service.spaces.find(user, spaceId);
        if (!space) return null;
        return { ...space, projects: service.projects.listOfSpace(user, spaceId), collaborators: service.spaces.listMembers(user, space) };
      }),
      renameAtelion: inSpace('Admin', (caller, space, { title }) => {
        caller.service.spaces.rename(space, title);
        // The record passed in was read before the change, so it is looked up again to return the
        // new title.
        return caller.space(space.id);
      }),
      updateAtelionSort: signedIn(({ service, user }, { order }) => service.spaces.sort(user, order)),
      updateSpaceSections: inSpace('Editor', ({ service }, space, { sections }) => service.spaces.setSections(space, sections)),
      updateProjectSort: inSpace('Editor', ({ service }, space, { order }) => {
        // The id of the checked workspace goes along, so the order is stored for the one in which
        // the user is an Editor.
        service.projects.sort(order, space.id);
        return true;
      }),
      searchAtelionProjects: signedIn(({ service, user }, { search, isRecent }) =>
        service.projects.listRecent(user, isRecent ? recentLength : mostListed, search),
      ),
      searchPages: signedIn(({ service, user }, { search }) => findPages(service, user, search, mostFoundPages)),
    }),
  },
} satisfies Manager;
