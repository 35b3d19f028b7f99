/*
 * Draws a bar of items led by their icons. `draw` takes the icon out of each item, sizes it as a
 * glyph and hands it back to `item` as content of its own. The panel adds padding, icon size and
 * the label switch to the inherited section for the selected item's fill.
 */
import {
  checkBox,
  fill,
  fillStyle,
  frame,
  glyph,
  item,
  itemIcons,
  itemsOf,
  namedFill,
  pixelRow,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { fieldBorder, sized, within } from '../../forms/field.ts';
import { Bar, labelled, laidOut, pixels, SelectedFillSettings } from '../ItemGroup.ts';

/** Icons with their labels below them, as at the foot of a phone's screen. */
export class QZ_IconBar extends withProperties(
  Bar,
  { ...fill(), ...fieldBorder(), borderRadius: 12 },
  { ...labelled('Home, Search, Alerts, Profile'), fontSize: 12 },
  itemIcons({ 0: 'ti ti-home', 1: 'ti ti-search', 2: 'ti ti-bell', 3: 'ti ti-user' }),
  namedFill('selectedFill', tones.track, tones.wash),
  { extraPadding: 4, iconSize: 22, showLabel: true },
  sized(340, 64),
) {
  override readonly hasThemes = true;
  override readonly hiddenControls = ['iconPlace'];

  override draw() {
    // The inner radius is the outer one less the padding, so that the two curves run parallel: 12
    // - 4 = 8 px by default.
    const [padding, borderRadius] = [pixels(this.extraPadding), pixels(this.borderRadius - this.extraPadding)];
    const buttons = itemsOf(this).map((each) => {
      // An item without an icon gets a circle, so its place above the label is not left empty.
      const icon = glyph(each.icon || 'ti ti-circle', within(this.iconSize, 0));
      // The icon is blanked in a copy of the item, or `item` would be given it twice: as a
      // property and as the glyph.
      return item(
        { ...each, icon: '' },
        { borderRadius, ...(each.isSelected && { fontWeight: 'bold', ...fillStyle(this, 'selectedFill') }) },
        icon,
      );
    });
    return frame(this, laidOut(this.showLabel ? 'is-icons' : 'is-icons is-wordless', buttons, { padding, gap: padding }));
  }
}

export class QZ_IconBarSettings extends SelectedFillSettings<QZ_IconBar> {
  override controls() {
    return [
      pixelRow('Padding', this.property('extraPadding')),
      pixelRow('Icon size', this.property('iconSize')),
      checkBox('Show labels', this.property('showLabel'), { width: 'wide' }),
    ];
  }
}
