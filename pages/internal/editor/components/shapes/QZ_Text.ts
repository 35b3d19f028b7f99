import { fittingSize } from '../base/fitting-size.ts';
import { assignVisibly, box, customCSS, QuickToolbar, QZ_Component, spacing, text, toolButton, withProperties } from '../base/kind.ts';

const size = { esize: { width: 160, height: 24 } };

/** A block of rich text. */
export class QZ_Text extends withProperties(QZ_Component, text({ text: 'Text' }), spacing(), customCSS(), size) {
  override readonly hasThemes = true;
  override readonly growsWithText = true;

  override get RICHTEXT() {
    return true;
  }

  override draw() {
    return box(this);
  }
}

export class QZ_TextQuickSettings extends QuickToolbar<QZ_Text> {
  override controls() {
    return [
      toolButton('Fit the text to its box', 'text-resize', () => this.edit((text) => assignVisibly(text, 'fontSize', fittingSize(text)))),
    ];
  }
}
