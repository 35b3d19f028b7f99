/*
 * Draws two turned sheets and a sheet of note paper on top of them. The colour type decides only
 * about the two beneath: they repeat the first fill colour or take two from the palette.
 */
import { hexToRGB } from '#common/utils/colours.ts';
import { choice, html, inlineStyle, PropertiesPanel, QZ_Component, withProperties } from '../base/kind.ts';
import { notePalette, notePaper, noteShadow, paperFill } from './paper.ts';

export { NoteToolbar as QZ_StickyStackQuickSettings } from './note-panels.ts';

const schemes = { single: 'One colour', multi: 'Mixed colours' };
/**
 * The alpha is taken out here and put back behind the shadow type, which sets its place in the
 * order of the properties.
 */
const { fillAlpha, ...colors } = paperFill();
const own = { ...colors, colorType: 'single' as keyof typeof schemes, shadowType: noteShadow, fillAlpha, fold: true };

/** Sheets of one colour are told apart by their shadows. */
const sheetEdge = '0 1px 3px rgb(0 0 0 / 0.28)';

/** A pile of blank notes. */
export class QZ_StickyStack extends withProperties(QZ_Component, own, { esize: { width: 180, height: 180 } }) {
  override draw() {
    const own = hexToRGB(this.fillColors[0], this.fillAlpha);
    const beneath = this.colorType === 'multi' ? [notePalette[20], notePalette[18]] : [own, own];
    // The first sheet is turned to the left by 4 degrees, the second to the right by 2.5.
    const sheet = (background: string | undefined, index: number) =>
      html`<i style=${inlineStyle({ position: 'absolute', inset: 0, background, boxShadow: sheetEdge, rotate: index === 0 ? '-4deg' : '2.5deg' })}></i>`;
    // The top note comes last and in a positioned wrapper, because positioned sheets would be
    // painted over content that is not.
    return html`${beneath.map(sheet)}<div style="position: absolute; inset: 0">${notePaper(this, this.fold)}</div>`;
  }
}

export class QZ_StickyStackSettings extends PropertiesPanel<QZ_StickyStack> {
  override controls() {
    return [choice('Colours', this.property('colorType'), schemes)];
  }
}
