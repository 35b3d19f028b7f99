import './containers.css';
import type { TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import {
  alignedText,
  border,
  colorRow,
  fill,
  frame,
  html,
  inlineStyle,
  label,
  PropertiesPanel,
  placeInRow,
  QZ_Component,
  shadow,
  textIcon,
  textPadding,
  tones,
  withIcon,
  withProperties,
} from '../base/kind.ts';
import { fieldBorder, sized } from '../forms/field.ts';

/** A box for other components to lie on, with a title at its top. */
export abstract class Titled extends withProperties(
  QZ_Component,
  { ...fill(), ...fieldBorder(), borderRadius: 8 },
  alignedText({ fontColor: tones.ink, fontWeight: 'bold' }),
  { ...textIcon(), ...textPadding({ textPadding: 14 }) },
  sized(300, 200),
) {
  /** The title with its icon. */
  protected heading(own: StyleInfo = {}): TemplateResult {
    const place = inlineStyle(textPadding.css(this), { justifyContent: placeInRow(this) }, own);
    return html`<div class="container-title" style=${place}>${withIcon(this, label(this, { flex: 'initial' }))}</div>`;
  }

  /** The box, with `content` in a band along its top. */
  protected banded(content: unknown, band: StyleInfo, own: StyleInfo = {}): TemplateResult {
    return frame(this, html`<div class="container-band" style=${inlineStyle(band)}>${content}</div>`, {
      display: 'block',
      padding: 0,
      ...own,
    });
  }
}

/** A container with a title whose header band has a colour of its own. */
export abstract class Headed extends withProperties(Titled, shadow(), { headerColor: tones.wash }) {
  protected headed(content: unknown, band: StyleInfo = {}): TemplateResult {
    return this.banded(content, { background: this.headerColor, borderBottom: border.css(this).border, ...band });
  }
}

export class HeadedSettings extends PropertiesPanel<Headed & { defaults: { buttonColor?: string } }> {
  override controls() {
    return [colorRow('Header', this.property('headerColor')), this.has('buttonColor') && colorRow('Button', this.property('buttonColor'))];
  }
}
