import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

/** Instructions for the AI, which people keep and share. */
export const skills: Feature = {
  controller: new Lazy('aiManagerController', async () => (await import('./SkillsController.ts')).SkillsController),
};
