import type { QZ_PackManager as Contract } from '../../contract/managers/QZ_PackManager.ts';
import type { Implementation } from './manager.ts';

export const QZ_PackManager: Implementation<Contract> = {
  listComponents: (caller, projectId) => caller.service.savedComponents.list(caller.project(projectId)),
  saveComponent: (caller, projectId, component) => caller.service.savedComponents.save(caller.project(projectId, 'Editor'), component),
  deleteComponent: (caller, item, packId) => caller.service.savedComponents.delete(caller.project(packId, 'Editor'), item.n),
};
