import type { Feature } from '../../../editor/features/Feature.ts';
import { Lazy } from '../../../editor/features/Lazy.ts';

/** Where new content goes on the board. */
export const library: Feature = {
  controller: new Lazy('componentList', async () => (await import('./BoardComponentList.ts')).BoardComponentList),
};
