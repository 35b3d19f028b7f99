import type { QZ_Powerup } from '#common/records/catalogue.ts';
import type { Dialog } from '#common/widgets/dialog.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { PowerupInterface } from './host/PowerupInterface.ts';
import type { FramePlace, PowerupFrame } from './PowerupFrame.ts';

export const powerupPanelId = 'qzNavPowerupBtn';

/** A power-up that is pinned in the project's list for everybody. */
export interface PinnedPowerup {
  readonly id: string;
  /** The position, from 1. */
  readonly sort: number;
}

/** A notification from a power-up of a co-editor. */
export interface PowerupNotification {
  readonly powerupId: string;
  readonly powerupName: string;
  readonly messageStr: string;
  readonly data: unknown;
}

/** The state that the topics of the power-up controller share. */
export class PowerupState {
  /** The power-up whose page is open in the panel. */
  selectedPowerup: QZ_Powerup | null = null;
  /** The id of the power-up whose page is to open with the panel. */
  selectedPinnedPowerupID: string | null = null;
  /** The installed power-ups in their order; null until they are listed. */
  installedPowerupsCollection: QZ_Powerup[] | null = null;
  /** The data of the public link that the window was opened with, in base64. */
  powerupPublicData: string | null = null;
  /** The image library has opened it, and the way back leads there. */
  powerupFromImageSection = false;
  /** Why the power-ups could not be listed. */
  problem = '';
  search = '';
  /** The power-up takes the whole window. */
  isAlone = false;
  /** The open pages, by where they are. */
  readonly frames = new Map<FramePlace, PowerupFrame>();
  modal: Dialog<void> | undefined;
  /** The page that power-ups know to be open. */
  followedPage = '';
  readonly host: PowerupInterface;

  constructor(readonly editor: EditorController) {
    this.host = new PowerupInterface(editor, this.frames);
    qz_main.powerupInterface = this.host;
  }
}
