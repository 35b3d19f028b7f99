import { customCSS, withProperties } from '../../base/kind.ts';
import { QZ_TextInput } from './QZ_TextInput.ts';

/** A field for one line; its padding is a matter of its custom CSS. */
export class QZ_TextInput2 extends withProperties(QZ_TextInput, customCSS()) {
  override readonly hiddenControls = ['textPadding'];
}
