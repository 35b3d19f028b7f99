import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

/** The skills of a board. */
export const boardSkills: Feature = {
  controller: new Lazy('aiManagerController', async () => (await import('./BoardSkills.ts')).BoardSkills),
};
