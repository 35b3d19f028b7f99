import { clamp } from '#contract/clamp.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { FigmaNodeOptions } from './nodes.ts';
import { componentFills, componentStrokes, type Paint, type StoredValues, shadowToEffects, solidFill } from './paints.ts';
import { fontStyleToFigma, resolveFontFamily, stripHTML, textAlignToFigma, textDecorationToFigma } from './texts.ts';

/** A component as converters read it: each member is one part of a node's options. */
export class FigmaSource {
  readonly values: StoredValues;

  constructor(readonly component: QZ_Component) {
    this.values = component as unknown as StoredValues;
  }

  get type(): string {
    return this.component.NAME.replace(/^QZ_/, '');
  }

  get box(): { x: number; y: number; width: number; height: number } {
    const { x, y, width, height } = this.component;
    return { x, y, width, height };
  }

  /** A missing value, one that is no number and 0 all give `otherwise`. */
  whole(name: string, otherwise: number): number {
    return Number.parseInt(String(this.values[name]), 10) || otherwise;
  }

  /** A number from 0 to `most`; here 0 is a value. */
  amount(name: string, otherwise: number, most: number): number {
    const amount = Number.parseInt(String(this.values[name]), 10);
    return Number.isNaN(amount) ? otherwise : clamp(amount, 0, most);
  }

  colour(name: string, otherwise = '#000000'): Paint[] {
    return solidFill(this.values[name] || otherwise);
  }

  /** The fill of the component; `otherwise` is the colour when that paints nothing. */
  fill(otherwise = ''): FigmaNodeOptions {
    const { fillType, fillColors, fillAlpha } = this.values;
    const fills = componentFills(fillType, fillColors, fillAlpha);
    return { fills: fills.length > 0 ? fills : solidFill(otherwise) };
  }

  /** A further fill, as `progressType`, `progressColors` and `progressAlpha`. */
  namedFill(prefix: string): Paint[] {
    const { values } = this;
    return componentFills(values[`${prefix}Type`] || 'solid', values[`${prefix}Colors`], values[`${prefix}Alpha`]);
  }

  strokes(...added: ('dash' | 'corner')[]): FigmaNodeOptions {
    const { dashPattern, cornerRadius, ...strokes } = componentStrokes(this.values);
    return { ...strokes, ...(added.includes('dash') && { dashPattern }), ...(added.includes('corner') && { cornerRadius }) };
  }

  get shadow(): FigmaNodeOptions {
    return { effects: shadowToEffects(this.values.shadowType) };
  }

  get rotation(): FigmaNodeOptions {
    return { rotation: Number(this.component.eangle) || 0 };
  }

  /** What has no markup may hold signs that look like it. */
  get plainText(): string {
    return this.component.plainText ? String(this.values.text ?? '').trim() : stripHTML(this.values.text);
  }

  /** The plain text in its font. Without `horizontal` it is aligned as the component says. */
  text(
    vertical: 'TOP' | 'CENTER',
    horizontal = textAlignToFigma(this.values.textAlign, this.values.keepsLeft ? '' : this.plainText),
  ): FigmaNodeOptions {
    const { fontType, fontWeight, fontStyle } = this.values;
    return {
      characters: this.plainText,
      fontFamily: resolveFontFamily(fontType, this.values),
      fontSize: this.whole('fontSize', 12),
      fontStyle: fontStyleToFigma(fontWeight, fontStyle),
      fills: this.colour('fontColor'),
      textAlignHorizontal: horizontal,
      textAlignVertical: vertical,
    };
  }

  get decoration(): FigmaNodeOptions {
    return { textDecoration: textDecorationToFigma(this.values.textDecoration) };
  }
}
