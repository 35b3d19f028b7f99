/*
 * Draws one glyph of the icon font in a framed box and offers the panel that edits it. Every
 * change of the glyph, whether from the panel or from openEditor, ends in the fontClass property,
 * which draw and the spoken content read.
 */
import './icon-weights.css';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { fontGlyph } from '../base/glyph.ts';
import {
  border,
  colorBox,
  corners,
  dropDown,
  fill,
  frame,
  iconBox,
  numberBox,
  PropertiesPanel,
  QZ_Component,
  shadow,
  tones,
  withProperties,
} from '../base/kind.ts';
import { pickIconFor } from '../settingparts/icon-box.ts';

const weights = { 200: 'Thin', 300: 'Light', 400: 'Regular', 700: 'Bold' };

const glyph = { fontColor: tones.ink, fontClass: 'ti ti-star', fontSize: 32, iconThickness: '400', esize: { width: 48, height: 48 } };

/** A glyph of the icon font in a box. */
export class QZ_Icon extends withProperties(
  QZ_Component,
  fill({ fillType: 'none' }),
  shadow(),
  border({ borderShow: false }),
  corners({ borderRadius: 0 }),
  glyph,
) {
  override readonly hasThemes = true;
  override readonly kindTitle = 'Font icon';
  /** An icon has no text, and so no font section. */
  override readonly hiddenControls = ['fontSize'];

  /**
   * For example, "ti ti-anchor-off" is said as "anchor off".
   */
  override getSaidContent(): string {
    return this.fontClass.replace(/^ti ti-/, '').replaceAll('-', ' ');
  }

  override draw() {
    // The thickness is stored as text; what is not a number, or is zero, counts as 400. Weights of
    // 200 and 300 have font families of their own, while 700 thickens the regular glyph with a
    // stroke of a 32nd of its size: 1px at 32, 1.5px at 48.
    const weight = Number(this.iconThickness) || 400;
    const own = {
      justifyContent: 'center',
      color: this.fontColor,
      '--icon-font': weight < 400 ? `tabler-icons-${weight < 300 ? 200 : 300}` : 'tabler-icons',
      '-webkit-text-stroke-width': weight > 500 ? `${this.fontSize / 32}px` : undefined,
    };
    return frame(this, fontGlyph(this.fontClass, Math.max(1, this.fontSize)), own);
  }

  override openEditor(): void {
    const write = (classes: string) =>
      QZ_ChangeManager.edit([this], () => {
        this.fontClass = classes;
      });
    void pickIconFor(this.element, { value: this.fontClass, write });
  }
}

export class QZ_IconSettings extends PropertiesPanel<QZ_Icon> {
  override controls() {
    // The box grows with a glyph that it would cut off.
    const resize = (fontSize: number) => (icon: QZ_Icon) =>
      Object.assign(icon, { fontSize, esize: { width: Math.max(icon.width, fontSize), height: Math.max(icon.height, fontSize) } });
    // Writing and previewing share resize, so both show the same box. It only grows: a box of 100
    // by 48 given size 64 becomes 100 by 64, and writing 32 afterwards leaves it so.
    const size = {
      value: this.value('fontSize'),
      write: (to: number) => this.edit(resize(to)),
      preview: (to: number) => this.preview(resize(to)),
    };
    return [
      iconBox('Icon', this.property('fontClass'), { isNeeded: true }),
      numberBox('Icon size', size, { icon: null, min: 1, max: 999, decimals: 0, unit: 'px' }),
      dropDown<string>('Weight', this.property('iconThickness'), weights),
      colorBox('Icon colour', this.property('fontColor'), { width: 'wide' }),
    ];
  }
}
