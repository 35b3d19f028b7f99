import { border, fill, fillStyle, frame, html, inlineStyle, item, itemsOf, namedFill, tones, withProperties } from '../../base/kind.ts';
import { fieldBorder, sized } from '../../forms/field.ts';
import { Bar, labelled, laidOut, pixels, SelectedFillSettings } from '../ItemGroup.ts';

/** The distance between the outline and the selected button. */
const inset = 3;

/** Buttons that share one outline. */
export class QZ_ButtonBar extends withProperties(
  Bar,
  { ...fill(), ...fieldBorder() },
  labelled('Day, Week, Month'),
  namedFill('selectedFill', tones.track, tones.wash),
  sized(270, 36),
) {
  override readonly hasThemes = true;

  override draw() {
    const borderRadius = pixels(this.borderRadius - inset);
    const buttons = itemsOf(this).map((each, index, all) => {
      // The selected button parts its neighbours by itself.
      const isParted = index > 0 && !each.isSelected && !all[index - 1]?.isSelected;
      const parting = html`<i style=${inlineStyle({ borderLeft: border.css(this).border, visibility: isParted ? 'visible' : 'hidden' })}></i>`;
      const button = item(each, each.isSelected ? { borderRadius, fontWeight: 'bold', ...fillStyle(this, 'selectedFill') } : {});
      return index > 0 ? [parting, button] : button;
    });
    return frame(this, laidOut('is-shared', buttons, { padding: pixels(inset) }));
  }

  override followText(before: Pick<this, 'text' | 'esize' | 'iconArray'>) {
    // The text is stored several times while it is written; the icons always start from where they were.
    this.iconArray = before.iconArray;
    this.remapIconArray(before.text, this.text);
    return super.followText(before);
  }

  /** The last button keeps its icon when buttons come or go; every other one has the icon of its position. */
  remapIconArray(oldText: string, newText: string): void {
    const [oldLast, newLast] = [oldText.split(',').length - 1, newText.split(',').length - 1];
    const { [oldLast]: icon, ...others } = this.iconArray;
    if (icon && oldLast !== newLast) this.iconArray = { ...others, [newLast]: icon };
  }
}

export class QZ_ButtonBarSettings extends SelectedFillSettings<QZ_ButtonBar> {}
