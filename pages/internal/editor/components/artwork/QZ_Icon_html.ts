import { customCSS, withProperties } from '../base/kind.ts';
import { QZ_Icon } from './QZ_Icon.ts';

/** A font icon that also takes custom CSS. */
export class QZ_Icon_html extends withProperties(QZ_Icon, customCSS()) {}
