import { readStored } from '#common/utils/storage.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import { OFF_KEY, TOKEN_KEY } from './token-key.ts';

const controller = new Lazy('agentBridgeController', async () => (await import('./AgentBridgeController.ts')).AgentBridgeController);

const connect = controller.run((bridge) => bridge.headerToggleHandler());

/** The user's own agent, on this machine, does what the AI of the service does otherwise. In a local file it is the only one. */
export const ownAgent: Feature = {
  controller,
  joined({ EDITOR }) {
    // The board was made to be worked on with an agent.
    if (EDITOR && qz_main.AIMODESHOT?.dialog === 'localagent') connect();
  },
  start() {
    if (qz_main.RENDER || qz_main.PUBLIC) return;
    const isPaired = readStored(TOKEN_KEY) !== undefined && !readStored(OFF_KEY);
    if (qz_main.FILEMODE || isPaired) void controller.load().then((bridge) => isPaired && bridge?.autoConnect());
  },
};
