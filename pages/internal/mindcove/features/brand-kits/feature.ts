import { colorSets } from '#common/widgets/fields/color-picker.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('brandKitController', async () => (await import('./QZ_BrandKits.ts')).QZ_BrandKits);

/** The brand kits of the team, for the AI and for whoever draws. */
export const brandKits: Feature = {
  controller,
  start() {
    if (!qz_main.FILEMODE) colorSets.load = controller.run((kits) => kits.offerColors()) as () => Promise<void>;
  },
};
