import { glyph, html, item, itemsOf, type ShownListItem, selectedItem, withProperties } from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Rows, RowsSettings } from './Rows.ts';

/** A tree with a node for each line of its text. A line that is indented more than one above it is its child. */
export class QZ_Tree extends withProperties(
  Rows,
  { text: 'Documents\n  Projects\n    Website\n    Mobile app\n  Invoices\nPictures', gap: 10, ...selectedItem(2) },
  sized(220, 184),
) {
  override draw() {
    const nodes = itemsOf(this);
    const levels = levelsOf(nodes);
    const rows = nodes.map((node, index) => {
      const [level = 0, next = 0] = levels.slice(index, index + 2);
      const mark = html`<span class="nav-mark">${glyph(next > level ? 'ti ti-chevron-down' : '')}</span>`;
      return item(node, { ...this.rowLook(node), paddingLeft: `${0.4 + level * 1.3}em` }, mark);
    });
    return this.boxed(rows);
  }
}

export class QZ_TreeSettings extends RowsSettings {}

/** How deep each node lies, from 0. Any number of blanks makes one level, and an empty line ends none. */
function levelsOf(nodes: readonly ShownListItem[]): number[] {
  let parents: number[] = [];
  return nodes.map((node) => {
    const indent = node.text.replaceAll('\t', '    ').search(/\S/);
    if (indent >= 0) parents = [...parents.filter((other) => other < indent), indent];
    return Math.max(0, parents.length - 1);
  });
}
