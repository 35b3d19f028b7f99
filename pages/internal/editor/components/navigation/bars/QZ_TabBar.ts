/*
 * Draws tabs with a border at the top and sides and with round upper corners. The bottom edge
 * comes with the paint that `Tabs` hands over, so that the line below stays unbroken or opens.
 */
import type { StyleInfo } from 'lit/directives/style-map.js';
import { border, corners, item, type ShownListItem, withProperties } from '../../base/kind.ts';
import { pixels } from '../ItemGroup.ts';
import { Tabs, TabsSettings } from './Tabs.ts';

/** Tabs with round corners at the top. */
export class QZ_TabBar extends withProperties(Tabs, corners({ borderRadius: 8 })) {
  protected override tab(shown: ShownListItem, paint: StyleInfo) {
    const [line, radius] = [border.css(this).border, pixels(this.borderRadius)];
    return item(shown, { borderTop: line, borderInline: line, borderRadius: `${radius} ${radius} 0 0`, ...paint });
  }
}

export class QZ_TabBarSettings extends TabsSettings {}
