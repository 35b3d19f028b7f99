import { customCSS, evenBorder, tones, withProperties } from '../../base/kind.ts';
import { Progress } from './Progress.ts';

export { ProgressSettings as QZ_ProgressBar2Settings } from './Progress.ts';

/** A progress bar with a border for each side. */
export class QZ_ProgressBar2 extends withProperties(Progress, evenBorder(tones.line, 6, 0), customCSS()) {
  override readonly hasThemes = true;
}
