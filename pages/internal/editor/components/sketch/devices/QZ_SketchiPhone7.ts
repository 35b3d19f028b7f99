/*
 * Derives the hand-drawn iPhone 7 from the clean one's paths through `deviceTwinOf`.
 */
import { QZ_iPhone7 } from '../../devices/QZ_iPhone7.ts';
import { deviceTwinOf, SketchDeviceSettings } from './device.ts';

export class QZ_SketchiPhone7 extends deviceTwinOf(QZ_iPhone7) {}

export class QZ_SketchiPhone7Settings extends SketchDeviceSettings {}
