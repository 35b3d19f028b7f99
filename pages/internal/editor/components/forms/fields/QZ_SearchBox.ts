/*
 * Draws a search field as a framed magnifying glass followed by the label, which by default reads
 * "Search" in the faint tone, at 240 by 40.
 */
import { frame, glyph, label, QZ_Component, tones, withProperties } from '../../base/kind.ts';
import { entry, fieldBorder, fieldPaper, sized } from '../field.ts';

/** A field with a magnifying glass, of older pages. */
export class QZ_SearchBox extends withProperties(
  QZ_Component,
  fieldPaper(),
  fieldBorder(),
  { borderRadius: 20 },
  entry('Search', tones.faint),
  sized(240, 40),
) {
  override readonly hasThemes = true;

  override draw() {
    return frame(this, [glyph('fa-search'), label(this)]);
  }
}
