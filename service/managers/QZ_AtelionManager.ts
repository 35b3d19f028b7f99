import type { QZ_AtelionManager as Contract } from '../../contract/managers/QZ_AtelionManager.ts';
import { Caller } from './Caller.ts';
import { type Implementation, open } from './manager.ts';

const recentLength = 12;
const searchLength = 200;

export const QZ_AtelionManager: Implementation<Contract> = {
  // The user comes last here, so the call checks it itself.
  create: open((service, _company, space, user) => service.spaces.create(Caller.check(service, user).user, space)),
  getAtelionData({ service, user }, spaceId) {
    const space = service.spaces.find(user, spaceId);
    return space
      ? { ...space, projects: service.projects.listOfSpace(user, spaceId), collaborators: service.spaces.listMembers(space) }
      : null;
  },
  renameAtelion(caller, spaceId, _clientid, title) {
    caller.service.spaces.rename(caller.space(spaceId, 'Admin'), title);
    return caller.space(spaceId);
  },
  updateAtelionSort: ({ service, user }, spaces) => service.spaces.sort(user, spaces),
  updateSpaceSections: (caller, spaceId, _clientid, sections) =>
    caller.service.spaces.setSections(caller.space(spaceId, 'Editor'), sections),
  updateProjectSort(caller, projects, spaceId) {
    caller.service.projects.sort(projects, caller.space(spaceId, 'Editor').id);
    return true;
  },
  updateProjectSpaceID(caller, projectId, spaceId) {
    const space = spaceId === null ? null : caller.space(spaceId, 'Editor');
    caller.service.projects.move(caller.project(projectId, 'Admin'), space?.id ?? null);
    return 'success';
  },
  searchAtelionProjects: ({ service, user }, text, _isIntegration, isRecent) =>
    service.projects.listRecent(user, isRecent ? recentLength : searchLength, text),
};
