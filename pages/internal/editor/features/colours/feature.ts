/*
 * Connects the favourites to the colour pickers through a controller that is loaded on demand. A
 * section without colours does not load it, but once it exists even an empty section goes through,
 * so that the palette is cleared.
 */
import { favouriteColors } from '#common/widgets/fields/color-picker.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy(
  'favouriteColorController',
  async () => (await import('./FavouriteColorController.ts')).FavouriteColorController,
);

const offer = controller.run((colours) => colours.assignFavouriteColorPalette());

/** The favourite colours of the project, which every colour picker offers. */
export const colours: Feature = {
  controller,
  sections: { 'favourite-colors': (xml) => (qz_main.favouriteColorController || xml.includes('<color')) && offer() },
  start() {
    favouriteColors.add = controller.run((colours, color: string) => colours.addFavColorHandler(color));
    favouriteColors.manage = controller.run((colours) => colours.manageFavColorHandler());
  },
};
