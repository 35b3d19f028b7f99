/*
 * Derives the hand-drawn iPhone X; its own `shellColor` makes `deviceTwinOf` fill shell and screen
 * separately.
 */
import { tones } from '../../base/kind.ts';
import { QZ_iPhoneX } from '../../devices/QZ_iPhoneX.ts';
import { deviceTwinOf, SketchDeviceSettings } from './device.ts';

export class QZ_SketchiPhoneX extends deviceTwinOf(QZ_iPhoneX, { shellColor: tones.wash }) {}

export class QZ_SketchiPhoneXSettings extends SketchDeviceSettings {}
