/*
 * Turns the lines of a text into a column of rows, each with a mark, a number or an icon in front.
 * `draw` gets the rows from `itemsOf`, chooses what leads each of them and hands them to `item`,
 * then frames the column. Whether lines wrap touches both the single row and the column, and
 * `followText` leaves the new size to `fittingLines`.
 */
import './labels.css';
import {
  border,
  colorRow,
  corners,
  dropDown,
  fill,
  font,
  frame,
  html,
  item,
  itemIcons,
  items,
  itemsOf,
  PropertiesPanel,
  pixelRow,
  QZ_Component,
  row,
  selectedItem,
  tones,
  withProperties,
} from '../base/kind.ts';
import { fittingLines, wrapping } from '../forms/choices/fit-content.ts';

const bulletTypes = { disc: 'Disc', circle: 'Circle', square: 'Square', dash: 'Dash', number: 'Number', none: 'None' };
/**
 * `number` and `none` have no entry: `draw` makes the number itself, and for `none` the lookup
 * gives undefined, hence no mark.
 */
const marks: Readonly<Record<string, string>> = { disc: '•', circle: '◦', square: '▪', dash: '–' };

/** A list with a bullet or an icon before each line of its text. */
export class QZ_BulletList extends withProperties(
  QZ_Component,
  fill({ fillType: 'none' }),
  { ...border({ borderType: 'none' }), ...corners({ borderRadius: 0 }) },
  font({ fontColor: tones.ink }),
  { ...items('First item\nSecond item\nThird item'), ...itemIcons(), ...selectedItem(-1) },
  { selectedItemColor: '#0B7FC2', gap: 8, listPadding: 4, bulletType: 'disc' as keyof typeof bulletTypes, wrapsItems: false },
  { esize: { width: 160, height: 80 } },
) {
  override readonly hasThemes = true;

  override draw() {
    const rows = itemsOf(this).map((each) => {
      // The index starts at 0, so the first row shows "1.".
      const mark = this.bulletType === 'number' ? `${each.index + 1}.` : marks[this.bulletType];
      // An icon on the left takes the place of the mark; one elsewhere leaves the mark standing.
      const lead = mark && !(each.icon && each.iconPlace === 'left') ? html`<span class="kind-bullet">${mark}</span>` : '';
      // Spreading `false` adds nothing, so an unselected row keeps the colour of the font.
      const own = { ...(each.isSelected && { color: this.selectedItemColor }), ...(this.wrapsItems && { alignItems: 'baseline' }) };
      return item(each, { flex: 'none', ...own }, lead);
    });
    const layout = { flexDirection: 'column', alignItems: 'stretch', gap: `${this.gap}px`, padding: `${this.listPadding}px` };
    return frame(this, rows, { ...layout, ...wrapping(this) });
  }

  override followText({ esize }: Pick<this, 'esize'>) {
    return fittingLines(this, esize);
  }
}

export class QZ_BulletListSettings extends PropertiesPanel<QZ_BulletList> {
  override controls() {
    return [
      row('Bullet', dropDown('Bullet type', this.property('bulletType'), bulletTypes)),
      pixelRow('Gap', this.property('gap')),
      pixelRow('Padding', this.property('listPadding')),
      colorRow('Selected item', this.property('selectedItemColor')),
    ];
  }
}
