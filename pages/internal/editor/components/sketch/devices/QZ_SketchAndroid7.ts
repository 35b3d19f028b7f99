/*
 * Derives the hand-drawn Android phone from the clean one's paths through `deviceTwinOf`.
 */
import { QZ_Android7 } from '../../devices/QZ_Android7.ts';
import { deviceTwinOf, SketchDeviceSettings } from './device.ts';

export class QZ_SketchAndroid7 extends deviceTwinOf(QZ_Android7) {}

export class QZ_SketchAndroid7Settings extends SketchDeviceSettings {}
