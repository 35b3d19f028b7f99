/*
 * Describes the side panels for shapes, icons and illustrations. All three share one lazy
 * controller, whose module is imported inside a function, and each passes its own kind to that
 * controller for its tools and content.
 */
import type { IconName } from '#common/icons.ts';
import type { ArtworkKind } from '#contract/artwork.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('artworkController', async () => (await import('./ArtworkController.ts')).ArtworkController);

const library = (kind: ArtworkKind, id: string, title: string, icon: IconName, key = ''): Feature => ({
  controller,
  notOffline: true,
  panel: {
    id,
    title,
    icon,
    key,
    // Asked of the editor on each call, so the answer follows its current state.
    isOffered: (editor) => editor.isEditing,
    tools: controller.draw((artwork) => artwork.panelTools(kind)),
    content: controller.draw((artwork) => artwork.panel(kind).element),
  },
});

/** The three libraries of vector pictures. */
export const shapes = library('shapes', 'qzNavShapesBtn', 'Shapes', 'triangle-square-circle');
export const icons = library('icons', 'qzNavIconsBtn', 'Icons', 'icons', '5');
export const illustrations = library('illustrations', 'qzNavIllustrationsBtn', 'Illustrations', 'mood-smile');
