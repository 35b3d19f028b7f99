import { customCSS, withProperties } from '../../base/kind.ts';
import { QZ_IconButton } from './QZ_IconButton.ts';

/** An icon button that also takes custom CSS. */
export class QZ_IconButton_html extends withProperties(QZ_IconButton, customCSS()) {}
