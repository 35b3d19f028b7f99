import { hasItems } from '../../components/base/items.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { isFilled } from '../fill-component.ts';

/** A component whose text is written as a whole, with looks of single words. */
export const isRich = (component: QZ_Component): component is QZ_Component & { text: string } =>
  typeof Reflect.get(component, 'text') === 'string' &&
  !component.plainText &&
  !component.CONNECTOR &&
  !component.SECTION &&
  !hasItems(component) &&
  !isFilled(component) &&
  !('CHART' in component);
