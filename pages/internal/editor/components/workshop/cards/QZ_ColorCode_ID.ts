/*
 * Draws a card with one colour as a filled shape and, where switched on, its hex and RGB codes,
 * and builds the two sets of controls that edit it. The widget derives its look and content from
 * its own properties, and the panel and the toolbar write to those same properties. The opacity of
 * the background also decides whether the border is seen.
 */
import './cards.css';
import { colord } from 'colord';
import { html, nothing } from 'lit';
import {
  choice,
  colorRow,
  customCSS,
  inlineStyle,
  numberBox,
  PropertiesPanel,
  pixelRow,
  switchBox,
  toggleButton,
  withProperties,
} from '../../base/kind.ts';
import { Widget } from '../base/Widget.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';

/**
 * The keys are the values of `shapeType`, and content() turns `circle` and `square` into class
 * names, so a renamed key has to be renamed in the styles as well.
 */
const shapes = {
  circle: { label: 'Circle', icon: 'circle' },
  square: { label: 'Square', icon: 'square' },
  rectangle: { label: 'Whole width', icon: 'rectangle' },
} as const;

const swatch = {
  selectedColor: '#5B5BD6',
  shapeType: 'rectangle' as keyof typeof shapes,
  showHexCode: true,
  showRGBCode: false,
  compPadding: 10,
  textAlign: 'center',
  borderColor: '#D9DBE3',
  fontSize: 14,
  esize: { width: 140, height: 160 },
};

/** A colour swatch with its codes. */
export class QZ_ColorCode_ID extends withProperties(Widget, swatch, customCSS()) {
  override readonly kindTitle = 'Colour swatch';

  override getSaidContent(): string {
    return this.selectedColor.toUpperCase();
  }

  /** A colour shows as it is, also on a dark board. */
  override inkColor(): undefined {}

  /** A card without a background has no border either. */
  protected override get cardLook() {
    // Any opacity other than 0 spreads `false`, which adds no key, so the border colour is then
    // not touched here.
    return { padding: `${this.compPadding}px`, gap: '0.4em', ...(this.fillAlpha === 0 && { borderColor: 'transparent' }) };
  }

  protected content(): unknown {
    // `rectangle` gets no class of its own, and neither does an unknown value, so both show the
    // plain swatch.
    const isEven = this.shapeType === 'circle' || this.shapeType === 'square';
    return html`<div class="swatch-box"><i class="swatch ${isEven ? `is-${this.shapeType}` : ''}" style=${inlineStyle({ background: this.selectedColor })}></i></div>
      ${this.showHexCode ? html`<b>${this.selectedColor.toUpperCase()}</b>` : nothing}
      ${this.showRGBCode ? html`<span class="widget-quiet">${colord(this.selectedColor).toRgbString()}</span>` : nothing}`;
  }
}

export class QZ_ColorCode_IDSettings extends PropertiesPanel<QZ_ColorCode_ID> {
  override controls() {
    return [
      colorRow('Swatch', this.property('selectedColor')),
      choice('Shape', this.property('shapeType'), shapes, { width: 'wide' }),
      pixelRow('Padding', this.property('compPadding')),
      switchBox('Hex code', this.property('showHexCode')),
      switchBox('RGB code', this.property('showRGBCode')),
    ];
  }
}

export class QZ_ColorCode_IDQuickSettings extends WidgetToolbar<QZ_ColorCode_ID> {
  override controls() {
    // The background is switched through its opacity alone: off writes 0 and on writes 1, so a
    // fill of 0.5 comes back fully opaque. The button shows the state of the first component, and
    // counts as on if there is none.
    const write = (isShown: boolean) => this.edit((swatch) => Object.assign(swatch, { fillAlpha: isShown ? 1 : 0 }));
    return [
      this.color(
        'Swatch colour',
        'color-picker',
        ({ selectedColor }) => selectedColor,
        (swatch, selectedColor) => Object.assign(swatch, { selectedColor }),
      ),
      choice('Shape', this.property('shapeType'), shapes),
      this.toggle('Hex code', 'showHexCode', 'hash'),
      this.toggle('RGB code', 'showRGBCode', 'number-123'),
      toggleButton('Background', { value: this.components[0]?.fillAlpha !== 0, write }, 'background'),
      html`<span class="widget-number">${numberBox('Padding', this.property('compPadding'), { icon: 'box-padding', decimals: 0 })}</span>`,
    ];
  }
}
