/*
 * Draws a splitter as an SVG that fills its box, and offers its two colours in a properties panel.
 */
import { colorBox, html, inlineStyle, PropertiesPanel, QZ_Component, wholeBox, withProperties } from '../base/kind.ts';

const own = { lineColor: '#CCCCCC', btnColor: '#888888', esize: { width: 12, height: 200 } };

/** A splitter between two panes: a line along each edge, and a grip of three dots. */
export class QZ_VDivider extends withProperties(QZ_Component, own) {
  override readonly kindTitle = 'Splitter';

  override draw() {
    const [x, y] = [this.width / 2, this.height / 2];
    // The half pixel keeps the edge lines within the box. The grip is three strokes of no length,
    // visible through their round caps: at height 200 they lie at y 92, 100 and 108.
    return html`<svg style=${inlineStyle(wholeBox, { display: 'block' })}>
      <path d="M0.5 0V${this.height}M${this.width - 0.5} 0V${this.height}" stroke=${this.lineColor} />
      <path d="M${x} ${y - 8}h0m0 8h0m0 8h0" stroke=${this.btnColor} stroke-width="4" stroke-linecap="round" />
    </svg>`;
  }
}

export class QZ_VDividerSettings extends PropertiesPanel<QZ_VDivider> {
  override controls() {
    return [colorBox('Line colour', this.property('lineColor')), colorBox('Grip colour', this.property('btnColor'))];
  }
}
