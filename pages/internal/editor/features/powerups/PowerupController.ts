/*
 * Composes the controller from the shared fields of PowerupState and separate groups of
 * operations, which work on one instance through this and can so call each other.
 */
import './powerups.css';
import { withOperations } from '#common/with-operations.ts';
import { aloneOperations } from './alone.ts';
import { powerupFrameOperations } from './frames.ts';
import { PowerupState } from './PowerupState.ts';
import { pinOperations } from './pins.ts';
import { powerupViewOperations } from './view.ts';

/** The power-ups of the project and the one that is open, `qz_main.powerupController`. */
export class PowerupController extends withOperations(
  PowerupState,
  powerupFrameOperations,
  pinOperations,
  powerupViewOperations,
  aloneOperations,
) {}

declare global {
  interface QZ_Main {
    powerupController?: PowerupController;
  }
}
