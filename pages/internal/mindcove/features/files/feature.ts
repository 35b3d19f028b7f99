import type { Feature } from '#editor/features/Feature.ts';
import { imagesWithoutPanel } from '#editor/features/images/feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('imageController', async () => (await import('./BoardImageController.ts')).BoardImageController);

/** The pictures, videos, sounds, models and documents that were uploaded to the board. */
export const files: Feature = imagesWithoutPanel(controller);
