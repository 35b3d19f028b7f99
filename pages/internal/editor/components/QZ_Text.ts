/*
 * Defines a rich text component that starts as "Text" in a 160 by 24 box, drawn by box.
 */
import { box, customCSS, QZ_Component, spacing, text, withProperties } from './base/kind.ts';

const size = { esize: { width: 160, height: 24 } };

/** A block of rich text. */
export class QZ_Text extends withProperties(QZ_Component, text({ text: 'Text' }), spacing(), customCSS(), size) {
  readonly growsWithText = true;

  override draw() {
    return box(this);
  }
}
