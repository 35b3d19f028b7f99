import { checkBox, colorBox, type Property, withProperties } from '../base/kind.ts';
import { asColor } from '../base/rows.ts';
import { VectorPicture, VectorPictureSettings } from './VectorPicture.ts';

/** An icon of the library, in its own colours or in one tint. */
export class QZ_SVGIcon extends withProperties(VectorPicture, { esize: { width: 48, height: 48 } }) {
  override readonly kindTitle = 'Icon';
  override readonly library = 'icons';
}

export class QZ_SVGIconSettings extends VectorPictureSettings<QZ_SVGIcon> {
  override controls() {
    // A chosen colour shows at once, so it also turns the tint on.
    const tint = (rgb: string) => (icon: QZ_SVGIcon) => Object.assign(icon, { rgb, colorEnabled: true });
    const rgb: Property<string> = { value: this.value('rgb'), write: (to) => this.edit(tint(to)), preview: (to) => this.preview(tint(to)) };
    return [...super.controls(), checkBox('Tint', this.property('colorEnabled')), colorBox('Tint colour', asColor(rgb))];
  }
}
