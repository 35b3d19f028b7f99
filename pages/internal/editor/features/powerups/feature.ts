/*
 * Connects the power-ups to the editor: their panel, the view over the canvas, the messages of the
 * room and the start of the window. Entries made with controller.run or controller.draw go through
 * the lazy controller. Those that read qz_main.powerupController do nothing while it is not there,
 * so a message about the installed list does not by itself bring the code in.
 */
import { nothing } from 'lit';
import { onMessage } from '#common/shell.ts';
import { userOf } from '#contract/rooms/room.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addressPart } from '../../canvas/view/address.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';
import type { PowerupNotification } from './PowerupState.ts';

const controller = new Lazy('powerupController', async () => (await import('./PowerupController.ts')).PowerupController);

/** A board offers them in a file too, but not inside of another product. */
const isOffered = () => !qz_main.PUBLIC && !qz_main.HIDE_POWERUPS && !(qz_main.IDEAMODE ? qz_main.INTEGRATION : qz_main.FILEMODE);

/** The window shows nothing but a power-up: its project is one, or a public link leads to one. */
const isAlone = ({ projectObj }: EditorController) =>
  projectObj?.projectType === 'powerupproject' || (qz_main.PUBLIC && addressPart('powerup') !== undefined);

/** Small applications that others wrote, beside the page. */
export const powerups: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  notOffline: true,
  panel: {
    id: 'qzNavPowerupBtn',
    title: 'Power-ups',
    icon: 'plug',
    isOffered,
    tools: controller.draw((powerups) => powerups.panelTools()),
    content: controller.draw((powerups) => powerups.panelContent()),
  },
  parts: { overCanvas: () => qz_main.powerupController?.alone() ?? nothing },
  receivers: {
    refreshPowerup: ({ powerupId, data }: { powerupId: string; data: unknown }) =>
      qz_main.powerupController?.RTCRefreshPowerup(powerupId, data),
    powerupNotification: controller.run((powerups, message: PowerupNotification, connection: string) =>
      powerups.showNotification(message, userOf(connection)),
    ),
    installedPowerups: () => qz_main.powerupController?.getInstalledPowerups(),
  },
  sections: { 'pinned-powerups': () => qz_main.powerupController?.takePins() },
  // Messages sent during the break may have been missed, so the list is fetched anew.
  reconnected: () => qz_main.powerupController?.getInstalledPowerups(),
  viewChanged: () => qz_main.powerupController?.followView(),
  start(editor) {
    const open = controller.run((powerups, referenceId: string) => powerups.openSpacePowerupHandler(referenceId));
    const reference = new URLSearchParams(location.search).get('powerupRefId');
    // A window for one power-up ignores a reference in the address, and so does any public window.
    if (isAlone(editor)) controller.run((powerups) => powerups.openAlone())();
    else if (reference && !qz_main.PUBLIC) open(reference);
    // Requests that come while the window is open take the same way as the reference in the
    // address, until the editor ends.
    onMessage('powerup-window-data', ({ referenceId }) => open(referenceId), editor.lifetime);
  },
};

declare global {
  interface QZ_Main {
    /** The window offers no power-ups. */
    HIDE_POWERUPS?: boolean;
  }
}
