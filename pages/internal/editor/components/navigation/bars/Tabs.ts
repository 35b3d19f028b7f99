/*
 * Lays tabs on a line that opens under the selected one. `draw` works out the paint of open and
 * closed tabs and leaves their shape to the subclass's `tab`. Closed tabs, gaps and the rest of
 * the row each carry their own piece of the line.
 */
import { join } from 'lit/directives/join.js';
import type { StyleInfo } from 'lit/directives/style-map.js';
import {
  border,
  fill,
  fillStyle,
  frame,
  html,
  inlineStyle,
  itemsOf,
  namedFill,
  pixelRow,
  type ShownListItem,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Bar, itemFrameStyle, labelled, laidOut, pixels, SelectedFillSettings } from '../ItemGroup.ts';

/** Tabs on a line; the selected one opens into what lies below. */
export abstract class Tabs extends withProperties(
  Bar,
  { ...fill({ fillColors: [tones.wash, tones.track] }), ...border({ borderColor: tones.line }) },
  labelled('Overview, Details, Reviews'),
  namedFill('selectedFill', tones.paper, tones.wash),
  { horizontalGap: 4 },
  sized(340, 38),
) {
  /** `paint` is its fill, and its piece of the line below. */
  protected abstract tab(shown: ShownListItem, paint: StyleInfo): unknown;

  override draw() {
    const line = { borderBottom: border.css(this).border };
    const closed = { ...fill.css(this), ...line };
    // The transparent border is as thick as the line, so the open tab keeps the height of the
    // others.
    const open = { ...fillStyle(this, 'selectedFill'), borderBottom: `${pixels(this.borderWidth)} solid transparent` };
    const tabs = itemsOf(this).map((each) => this.tab(each, each.isSelected ? open : closed));
    // The gap is an element and not a CSS gap, because it has to carry the line too.
    const gap = html`<i style=${inlineStyle(line, { flex: 'none', width: pixels(this.horizontalGap) })}></i>`;
    // The last piece stretches, taking the line to the end of the row.
    return frame(this, laidOut('is-tabs', [join(tabs, gap), html`<i style=${inlineStyle(line, { flex: 1 })}></i>`]), itemFrameStyle);
  }
}

export class TabsSettings extends SelectedFillSettings<Tabs> {
  override controls() {
    return [pixelRow('Gap', this.property('horizontalGap'))];
  }
}
