/*
 * Draws a short text on a strip of note paper, which one switch changes between two looks. Both
 * share the paper and the padding, and differ in the style that is spread in last.
 */
import { hexToRGB } from '#common/utils/colours.ts';
import { alignedText, customCSS, QZ_Component, shadow, withProperties } from '../base/kind.ts';
import { darkenColor, notePaper, paperEdge, paperFill } from './paper.ts';

export { NotePanel as QZ_StickyTabSettings, NoteToolbar as QZ_StickyTabQuickSettings } from './note-panels.ts';

const own = { sticker: false, esize: { width: 160, height: 48 } };
const lift = shadow({ shadowType: 'custom::0::1::3::0::#000000::0.25' });

/** A strip of paper for a few words, with a glued end or cut out as a sticker. */
export class QZ_StickyTab extends withProperties(
  QZ_Component,
  paperFill('#FFE976'),
  lift,
  paperEdge(),
  alignedText({ fontSize: 16, textAlign: 'center' }),
  own,
  customCSS(),
) {
  override readonly growsWithText = true;

  override draw() {
    // The glued end is a darker band of the first fill colour, with the same alpha.
    const glued = {
      borderLeft: `12px solid ${darkenColor(hexToRGB(this.fillColors[0], this.fillAlpha))}`,
    };
    // A radius of 4 is raised to 16, while 24 stays. Of the white outline, 3 pixels cover the
    // paper and 1 lies outside.
    const cutOut = { borderRadius: `${Math.max(this.borderRadius, 16)}px`, outline: '4px solid #FFFFFF', outlineOffset: '-3px' };
    return notePaper(this, false, { alignContent: 'center', padding: '4px 10px', ...(this.sticker ? cutOut : glued) });
  }
}
