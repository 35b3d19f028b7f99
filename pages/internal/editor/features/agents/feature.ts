import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/** Other programs of this machine draw here: the main process calls the controller. */
export const agents: Feature = {
  controller: new Lazy('agentController', async () => (await import('./AgentController.ts')).AgentController),
};
