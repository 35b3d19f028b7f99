import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';
import type { ColumnMessage } from './QZ_WorkflowBoardController.ts';

const follow = (message: ColumnMessage) => qz_main.workflowController?.follow(message);

/** The pages in columns by their status, a view of the overview. It is listed anew whenever it opens, so a closed one hears nothing. */
export const workflow: Feature = {
  controller: new Lazy('workflowController', async () => (await import('./QZ_WorkflowController.ts')).QZ_WorkflowController),
  isPublic: true,
  receivers: {
    addboard: follow,
    editboard: follow,
    deleteboard: follow,
    sortboard: follow,
    sortworkflowItem: follow,
    moveworkflowItem: follow,
  },
  reconnected: () => qz_main.workflowController?.refresh(),
};
