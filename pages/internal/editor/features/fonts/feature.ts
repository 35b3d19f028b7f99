import type { QZ_CustomFont } from '#common/records/fonts.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('fontController', async () => (await import('./FontController.ts')).FontController);

const readCollection = controller.run((fonts) => fonts.readCollection());

/** The font panel, and the fonts that were uploaded to the project. */
export const fonts: Feature = {
  controller,
  isPublic: true,
  // The controller loads at once only for uploaded fonts. All others are drawn without it.
  sections: { qzfontcollection: (xml) => (qz_main.fontController || /iscustomfont="true"/i.test(xml)) && readCollection() },
  receivers: {
    addcustomfont: controller.run((fonts, { customFontObj }: { customFontObj: QZ_CustomFont }) => fonts.takeCustomFont(customFontObj)),
    deletecustomfont: controller.run((fonts, { fontfamily }: { fontfamily: string }) => fonts.dropCustomFont(fontfamily)),
  },
};
