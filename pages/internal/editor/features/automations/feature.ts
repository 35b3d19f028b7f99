import type { ConnectorAnswer } from '#contract/rooms/connected-apps.ts';
import { parseAutomationLink } from '../../window/automation-links.ts';
import { QZ_WorkspaceSidebar } from '../../window/QZ_WorkspaceSidebar.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('qz_automationsHost', async () => (await import('./QZ_AutomationsController.ts')).QZ_AutomationsController);
const open = controller.run((automations, hash: string) => automations.open(parseAutomationLink(hash) ?? {}));
const openOfBoard = controller.run((automations) => automations.open({ onBoard: true }));

/** Boards that make themselves: a view over the board, in the windows that have the workspace sidebar. */
export const automations: Feature = {
  controller,
  parts: { overCanvas: () => qz_main.qz_automationsHost?.draw() },
  receivers: {
    /** Another window, or a prompt of this one, has signed in to an app or out of it. */
    connectormanager: ({ reqid }: ConnectorAnswer) => reqid === undefined && qz_main.qz_automationsHost?.refresh(),
  },
  menus: {
    project: ({ EDITOR }) => [
      EDITOR &&
        qz_main.IDEAMODE &&
        QZ_WorkspaceSidebar.isActive() && { label: 'Automations of this board', icon: 'bolt', run: openOfBoard },
    ],
  },
  start({ lifetime }) {
    if (!QZ_WorkspaceSidebar.isActive()) return;
    // An address that was opened, or typed over the board
    const follow = () => !Object(history.state).qzAutomations && parseAutomationLink(location.hash) && open(location.hash);
    addEventListener('hashchange', follow, { signal: lifetime });
    if (parseAutomationLink(location.hash)) open(location.hash);
  },
};
