import type { QZ_Component } from '../../model/QZ_Component.ts';

/**
 * Whether its words can be written where they stand. Others, such as a chart, have an editor of their own for them, and so has a picture,
 * unless it shows its words, as the shapes of diagrams do.
 */
export const isWritable = (component: QZ_Component): boolean =>
  'text' in component && (!component.openEditor || Reflect.get(component, 'showAltText') === true);
