/*
 * Draws menu names in one bordered band and marks the selected one by its colour alone. The
 * alignment of the text spreads the row, and the panel edits the gap and the colour that `draw`
 * reads.
 */
import { alignedText, colorRow, frame, item, itemsOf, PropertiesPanel, pixelRow, tones, withProperties } from '../../base/kind.ts';
import { fieldBorder, fieldPaper, sized } from '../../forms/field.ts';
import { aligned, Bar, labelled, laidOut, pixels } from '../ItemGroup.ts';

/** The menus of a window or a web page, side by side on one band. */
export class QZ_MenuBar extends withProperties(
  Bar,
  { ...fieldPaper(), ...fieldBorder(), ...alignedText() },
  labelled('File, Edit, View, Help', tones.faint),
  { gap: 24, selectedItemColor: tones.ink },
  sized(340, 40),
) {
  override draw() {
    // Other items get no style of their own, which leaves them to the bar's font colour.
    const menus = itemsOf(this).map((each) => item(each, each.isSelected ? { color: this.selectedItemColor } : {}));
    // `aligned` yields only `justifyContent`, so it leaves the gap untouched.
    return frame(this, laidOut('is-menu', menus, { gap: pixels(this.gap), ...aligned(this) }));
  }
}

export class QZ_MenuBarSettings extends PropertiesPanel<QZ_MenuBar> {
  override controls() {
    return [pixelRow('Gap', this.property('gap')), colorRow('Selected item', this.property('selectedItemColor'))];
  }
}
