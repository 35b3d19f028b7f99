import './powerups.css';
import { withOperations } from '#common/with-operations.ts';
import { aloneOperations } from './alone.ts';
import { frameOperations } from './frames.ts';
import { PowerupState } from './PowerupState.ts';
import { pinOperations } from './pins.ts';
import { viewOperations } from './view.ts';

/** The power-ups of the project and the one that is open, `qz_main.powerupController`. */
export class PowerupController extends withOperations(PowerupState, frameOperations, pinOperations, viewOperations, aloneOperations) {}

declare global {
  interface QZ_Main {
    powerupController?: PowerupController;
  }
}
