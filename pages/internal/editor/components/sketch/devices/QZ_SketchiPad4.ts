/*
 * Derives the hand-drawn iPad from the clean one's paths through `deviceTwinOf`.
 */
import { QZ_iPad4 } from '../../devices/QZ_iPad4.ts';
import { deviceTwinOf, SketchDeviceSettings } from './device.ts';

export class QZ_SketchiPad4 extends deviceTwinOf(QZ_iPad4) {}

export class QZ_SketchiPad4Settings extends SketchDeviceSettings {}
