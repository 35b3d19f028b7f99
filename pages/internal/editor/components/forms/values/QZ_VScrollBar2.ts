/*
 * Draws a scroll bar as a column: an optional icon, the track, another optional icon. The thumb is
 * placed in per cent of the track and not of the whole box, so it keeps its proportions when the
 * icons take some of the length. `end` builds both icon steps from the same properties, and
 * `showIcon` decides both whether they are drawn and whether the panel has a section for them.
 */
import {
  border,
  checkBox,
  colorRow,
  corners,
  customCSS,
  frame,
  glyph,
  html,
  iconBox,
  inlineStyle,
  numberBox,
  PropertiesPanel,
  pixelRow,
  QZ_Component,
  row,
  slider,
  tones,
  withProperties,
} from '../../base/kind.ts';
import '../forms.css';
import { percent, sized, within } from '../field.ts';

/** A scroll bar that can have an icon at each end. The thumb's length is in per cent of the track, its position of the way that it can go. */
export class QZ_VScrollBar2 extends withProperties(
  QZ_Component,
  {
    scrollHeight: 35,
    scrollPosition: 15,
    scrollPadding: 3,
    scrollRadius: 6,
    showIcon: false,
    scrollColor: tones.line,
    bgColor: tones.wash,
  },
  border({ borderColor: tones.track, borderWidth: 0 }),
  corners({ borderRadius: 7 }),
  { beforeIcon: 'fa-chevron-up', afterIcon: 'fa-chevron-down', iconSize: 12 },
  { iconColor: tones.ink, iconBackground: tones.wash, iconBorder: tones.track },
  customCSS(),
  sized(14, 200),
) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Scroll bar';

  override draw() {
    const length = within(this.scrollHeight, 0, 100);
    // The position counts over what the thumb leaves free, so 100 puts it exactly at the end. A
    // length of 35 leaves 65, and position 15 then gives 65 * 15 / 100 = 9.75%.
    const top = ((100 - length) * within(this.scrollPosition, 0, 100)) / 100;
    const shape = {
      position: 'absolute',
      inset: `${top}% 0 auto`,
      height: `${length}%`,
      borderRadius: `${within(this.scrollRadius, 0)}px`,
    };
    // The padding lies on both sides, so its limit leaves 2px for the thumb: at a width of 14 it
    // can be 6 at most.
    const margin = `${within(this.scrollPadding, 0, this.width / 2 - 1)}px`;
    // `relative` makes the thumb's percentages refer to this element, and `flex: 1` gives it the
    // length that the icons leave.
    const track = html`<div style=${inlineStyle({ position: 'relative', flex: 1, margin })}>
      <div data-thumb style=${inlineStyle(shape, { backgroundColor: this.scrollColor })}></div>
    </div>`;
    const column = { flexDirection: 'column', alignItems: 'stretch', gap: 0, backgroundColor: this.bgColor };
    return frame(this, [this.end(this.beforeIcon), track, this.end(this.afterIcon)], column);
  }

  private end(icon: string) {
    // Without a step at either end the track fills the whole column.
    if (!this.showIcon) return '';
    const style = inlineStyle({ paddingBlock: '2px', backgroundColor: this.iconBackground, boxShadow: `0 0 0 1px ${this.iconBorder}` });
    return html`<div class="form-step" style=${style}>${glyph(icon, within(this.iconSize, 0), this.iconColor)}</div>`;
  }
}

export class QZ_VScrollBar2Settings extends PropertiesPanel<QZ_VScrollBar2> {
  override controls() {
    return [
      slider('Length', this.property('scrollHeight'), percent),
      row('Position', numberBox('Position', this.property('scrollPosition'), { icon: null, unit: '%', max: 100, decimals: 0 })),
      pixelRow('Padding', this.property('scrollPadding')),
      pixelRow('Thumb radius', this.property('scrollRadius')),
      colorRow('Thumb', this.property('scrollColor')),
      colorRow('Track', this.property('bgColor')),
      checkBox('Show icons', this.property('showIcon'), { width: 'wide' }),
    ];
  }

  override sections() {
    // The icon properties keep their values while the section is hidden.
    if (!this.value('showIcon')) return [];
    return [
      this.section('Icons', [
        iconBox('Icon at the top', this.property('beforeIcon')),
        iconBox('Icon at the bottom', this.property('afterIcon')),
        pixelRow('Icon size', this.property('iconSize')),
        colorRow('Icon', this.property('iconColor')),
        colorRow('Background', this.property('iconBackground')),
        colorRow('Outline', this.property('iconBorder')),
      ]),
    ];
  }
}
