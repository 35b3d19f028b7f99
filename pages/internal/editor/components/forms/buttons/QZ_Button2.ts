import { customCSS, withProperties } from '../../base/kind.ts';
import { QZ_Button } from './QZ_Button.ts';

/** A button with a label and, if wanted, an icon. */
export class QZ_Button2 extends withProperties(QZ_Button, customCSS()) {}
