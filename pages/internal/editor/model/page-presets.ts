/*
 * Turns a size type into complete size settings. "custom" and a type that no preset has get the
 * measures of the second preset.
 */
import { pagePresetArray } from '#subjects/files/page-presets.ts';
import type { SizeSettings } from './page-size.ts';

export function settingsOfPreset(sizeType: string): Required<SizeSettings> {
  const preset = sizeType === 'custom' ? undefined : pagePresetArray.find(({ value }) => value === sizeType);
  const { width, height } = preset ?? pagePresetArray[1];
  return { sizeType, origWidth: width, origHeight: height, autoResize: sizeType === 'sizeless' };
}
