import { border, fill, fillOf, frame, item, itemsOf, namedFill, tones, withProperties } from '../../base/kind.ts';
import { fieldBorder, sized } from '../../forms/field.ts';
import { Bar, labelled, laidOut, SelectedFillSettings } from '../ItemGroup.ts';

/** Buttons that share one outline. */
export class QZ_ButtonBar extends withProperties(
  Bar,
  { ...fill(), ...fieldBorder() },
  labelled('Day, Week, Month'),
  namedFill('selectedFill', tones.track, tones.wash),
  sized(270, 36),
) {
  override draw() {
    const parting = { borderLeft: border.css(this).border };
    const buttons = itemsOf(this).map((each) =>
      item(each, { ...(each.index > 0 && parting), ...(each.isSelected && fillOf(this, 'selectedFill')) }),
    );
    return frame(this, laidOut('is-shared', buttons));
  }

  override followText(before: Pick<this, 'text' | 'esize' | 'iconArray'>): void {
    // The text is stored several times while it is written; the icons always start from where they were.
    this.iconArray = before.iconArray;
    this.remapIconArray(before.text, this.text);
    super.followText(before);
  }

  /** The last button keeps its icon when buttons come or go; every other one has the icon of its position. */
  remapIconArray(oldText: string, newText: string): void {
    const [oldLast, newLast] = [oldText.split(',').length - 1, newText.split(',').length - 1];
    const { [oldLast]: icon, ...others } = this.iconArray;
    if (icon && oldLast !== newLast) this.iconArray = { ...others, [newLast]: icon };
  }
}

export class QZ_ButtonBarSettings extends SelectedFillSettings<QZ_ButtonBar> {}
