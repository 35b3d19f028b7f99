/*
 * Draws a group box from a native fieldset, whose legend the browser sets into the top border,
 * leaving a gap there. The legend's margins carry the title's alignment.
 */
import { sharedStyles } from '../base/box.ts';
import { html, inkOnPaper, inlineStyle, placeInRow, wholeBox, withProperties } from '../base/kind.ts';
import { within } from '../forms/field.ts';
import { Titled } from './Titled.ts';

/** A box whose title stands in a gap of its border. */
export class QZ_GroupBox extends withProperties(Titled, { text: 'Group', textPadding: 6 }) {
  override readonly hasThemes = true;

  override inkColor(): string | undefined {
    return inkOnPaper(this);
  }

  override draw() {
    const marginInline = { center: 'auto', end: 'auto 0' }[placeInRow(this)] ?? '0';
    // With neither text nor icon the padding drops to 0, so that it does not hold a gap open.
    const padding = `0 ${this.text || this.icon ? within(this.textPadding, 0) : 0}px`;
    return html`<fieldset class="container-group" role="none" style=${inlineStyle(wholeBox, ...sharedStyles(this), { padding: '0 min(10px, 10%)' })}>
      <legend style=${inlineStyle({ marginInline })}>${this.heading({ padding })}</legend>
    </fieldset>`;
  }
}
