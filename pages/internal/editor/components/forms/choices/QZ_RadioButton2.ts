/*
 * Draws a radio button as an icon and a label, and provides the panel and the quick toolbar for
 * it. `QZ_CheckBox2` inherits the drawing and replaces `styles`, which is how both sets of
 * controls know which icons to offer.
 */
import {
  alignedText,
  checkBox,
  colorBox,
  colorRow,
  customCSS,
  dropDown,
  dropShadow,
  frame,
  label,
  numberBox,
  PropertiesPanel,
  pixelRow,
  QuickToolbar,
  row,
  shadow,
  toggleButton,
  tones,
  withProperties,
} from '../../base/kind.ts';
import type { Settings } from '../../base/Settings.ts';
import { sized } from '../field.ts';
import { Choice } from './Choice.ts';
import { checkStyles, radioStyles, tick, tickFrameStyle } from './tick.ts';

/** A radio button; its circle has the colour of its label. */
export class QZ_RadioButton2 extends withProperties(
  Choice,
  shadow(),
  { icon: 'fa-dot-circle-o', iconSize: 18, selected: true },
  alignedText({ text: 'Radio button', fontColor: tones.ink }),
  customCSS(),
  sized(140, 24),
) {
  override readonly hiddenControls = ['shadowType', 'icon'];
  /** What its `icon` can be. */
  readonly styles = radioStyles;

  override draw() {
    const { icon, isTicked, iconSize, iconColor } = this as Tickable;
    // The icon is limited to the component's sides when drawn: a size of 18 in a height of 12
    // gives 12, while the stored size stays.
    return frame(
      this,
      [tick(icon, isTicked, Math.min(iconSize, this.width, this.height), iconColor, dropShadow(this)), label(this)],
      tickFrameStyle,
    );
  }
}

/**
 * `iconColor` is optional because check boxes declare it and radio buttons don't. The controls ask
 * `has` before they offer it.
 */
type Tickable = QZ_RadioButton2 & { iconColor?: string; readonly defaults: { iconColor?: string } };

export class QZ_RadioButton2Settings extends PropertiesPanel<Tickable> {
  override controls() {
    return [
      checkBox('Checked', this.property('selected'), { width: 'wide' }),
      row('Style', dropDown('Style', this.property('icon'), stylesOf(this))),
      pixelRow('Icon size', this.property('iconSize')),
      this.has('iconColor') && colorRow('Icon', this.property('iconColor')),
    ];
  }
}

export class QZ_RadioButton2QuickSettings extends QuickToolbar<Tickable> {
  override controls() {
    return [
      this.has('iconColor') && colorBox('Icon colour', this.property('iconColor')),
      dropDown('Style', this.property('icon'), stylesOf(this)),
      numberBox('Icon size', this.property('iconSize'), { icon: null, unit: 'px', decimals: 0, max: 999 }),
      toggleButton('Checked', this.property('selected'), 'check'),
    ];
  }
}

/**
 * The first selected component decides the list, and without one it is the check styles. Being a
 * constant below the classes, it may be called from their methods but not while the module loads.
 */
const stylesOf = ({ components }: Settings<Tickable>) => components[0]?.styles ?? checkStyles;
