/*
 * Draws links in a row, with or without a divider between them. `draw` drops empty items, joins
 * the rest with the divider and spreads the row as the text is aligned. A subclass can override
 * `hasDividers`, which also changes how the gap is shared out.
 */
import { join } from 'lit/directives/join.js';
import { markup } from '#common/templates.ts';
import {
  alignedText,
  checkBox,
  colorRow,
  dropDown,
  frame,
  html,
  item,
  itemsOf,
  PropertiesPanel,
  pixelRow,
  row,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { aligned, Bar, labelled, laidOut, pixels } from '../ItemGroup.ts';

/**
 * The keys are stored and later read as markup, hence the entity for '>'; the values are shown in
 * the drop-down.
 */
const dividers = { '&gt;': '>', '›': '›', '»': '»', '→': '→', '/': '/', '|': '|', '•': '•', '-': '-' };

/** Bare links with a sign between them. */
export abstract class Trail extends withProperties(Bar, alignedText(), labelled('', tones.faint), {
  horizontalGap: 20,
  selectedItemColor: tones.ink,
  /** Markup. */
  dividerType: '&gt;',
}) {
  protected get hasDividers(): boolean {
    return true;
  }

  override draw() {
    // Blank items go before the joining, or a divider would stand next to nothing.
    const links = itemsOf(this)
      .filter((each) => each.text.trim() || each.icon)
      .map((each) => item(each, each.isSelected ? { color: this.selectedItemColor } : {}));
    const divider = html`<span class="nav-divider">${markup(this.dividerType || '&gt;')}</span>`;
    // A divider has a gap on either side, so each is half: 20 becomes 10 and 10. Without dividers
    // the full 20 lies between two links.
    const gap = pixels(this.horizontalGap / (this.hasDividers ? 2 : 1));
    return frame(this, laidOut('is-trail', this.hasDividers ? join(links, divider) : links, { gap, ...aligned(this) }));
  }
}

export class TrailSettings extends PropertiesPanel<Trail & { defaults: { showDivider?: boolean } }> {
  override controls(): unknown[] {
    return [
      pixelRow('Gap', this.property('horizontalGap')),
      row('Divider', dropDown('Divider', this.property('dividerType'), dividers)),
      this.has('showDivider') && checkBox('Show dividers', this.property('showDivider'), { width: 'wide' }),
      colorRow('Selected item', this.property('selectedItemColor')),
    ];
  }
}
