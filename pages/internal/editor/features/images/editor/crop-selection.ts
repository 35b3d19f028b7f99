/*
 * Calls pictureTools once and shares its results with the editor's modules.
 */
import { pictureTools } from '#contract/picture-tools.ts';

export const { cropRatios, handlesOf, firstSelection, pulled, cropOf, drawEdited } = pictureTools();

export type CropRatio = keyof typeof cropRatios;
