import { customCSS, withProperties } from '../../base/kind.ts';
import { fieldSides } from '../field.ts';
import { TextAreaField } from './TextAreaField.ts';

/** A text area with a border for each side; its padding is a matter of its custom CSS. */
export class QZ_TextArea2 extends withProperties(TextAreaField, fieldSides(), customCSS()) {
  override readonly hiddenControls = ['textPadding'];
}
