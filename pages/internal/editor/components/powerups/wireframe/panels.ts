/*
 * Ties the general power-up panel and toolbar to wireframes, adding nothing to either.
 */
import { PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

export class QZ_Wireframe_IDSettings extends PowerUpPanel<QZ_Wireframe_ID> {}

export class QZ_Wireframe_IDQuickSettings extends PowerUpToolbar<QZ_Wireframe_ID> {}
