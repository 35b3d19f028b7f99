/*
 * Draws a tab as two layers and a label: a clipped face for the fill and an SVG for the slanted
 * sides, because clipping cuts the side borders off a box. One slant shapes both layers and the
 * padding.
 */
import type { StyleInfo } from 'lit/directives/style-map.js';
import { border, html, inlineStyle, item, type ShownListItem, withProperties } from '../../base/kind.ts';
import { borderStroke } from '../../base/outline.ts';
import { sized } from '../../forms/field.ts';
import { Tabs, TabsSettings } from './Tabs.ts';

/** Tabs with slanted sides. */
export class QZ_WedgeBar extends withProperties(Tabs, { horizontalGap: 0 }, sized(360, 38)) {
  protected override tab(shown: ShownListItem, paint: StyleInfo) {
    // A third of the height, but at most 12 px: a height of 38 gives 12, one of 24 gives 8.
    const slant = Math.min(12, this.height / 3);
    const clipPath = `polygon(0 100%, ${slant}px 0, calc(100% - ${slant}px) 0, 100% 100%)`;
    const face = html`<i class="nav-wedge" style=${inlineStyle(paint, { borderTop: border.css(this).border, clipPath })}></i>`;
    // The label says how wide a tab is, so each side is drawn from its own edge.
    const sides = html`<svg class="nav-wedge" style=${inlineStyle(borderStroke(this))}>
      <line x1="0" y1="100%" x2=${slant} y2="0" />
      <svg x="100%" overflow="visible"><line x1="0" y1="100%" x2=${-slant} y2="0" /></svg>
    </svg>`;
    // The padding grows with the slant, so the label keeps clear of the sides.
    return item(shown, { paddingInline: `calc(1em + ${slant}px)` }, [face, sides]);
  }
}

export class QZ_WedgeBarSettings extends TabsSettings {}
