import { border, corners, tones, withProperties } from '../../base/kind.ts';
import { Progress } from './Progress.ts';

export { ProgressSettings as QZ_ProgressBarSettings } from './Progress.ts';

/** A progress bar of older pages, with one border. */
export class QZ_ProgressBar extends withProperties(Progress, border({ borderColor: tones.line }), corners()) {}
