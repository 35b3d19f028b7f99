import './navigation.css';
import type { TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import type { InSteps } from '#editor/model/sharing/in-steps.ts';
import {
  font,
  html,
  inlineStyle,
  itemIcons,
  items,
  PropertiesPanel,
  placeInRow,
  QZ_Component,
  selectedItem,
  tones,
  withProperties,
} from '../base/kind.ts';
import type { Text } from '../base/properties.ts';
import { fittingContent } from '../forms/choices/fit-content.ts';
import { within } from '../forms/field.ts';

/** Items of which one is selected. It grows when what is written needs more room. */
export abstract class ItemGroup extends withProperties(QZ_Component, items(''), selectedItem()) {
  override followText({ esize }: Pick<this, 'text' | 'esize'>): InSteps<void> | undefined {
    return fittingContent(this, esize);
  }
}

/** Items in a row; commas part them in the text. */
export abstract class Bar extends ItemGroup {
  override readonly HVALUES = true;
}

/** Labels with an icon each. */
export const labelled = (labels: string, fontColor = tones.ink) => ({ ...font({ fontColor }), ...itemIcons(), text: labels });

/** Resets a `frame` whose fill and border belong to its items. */
export const itemFrameStyle: StyleInfo = { background: 'none', border: 'none', borderRadius: 0 };

export const pixels = (length: number): string => `${within(length, 0)}px`;

/** Puts the pieces of a row where the alignment of the text says. */
export const aligned = (items: Partial<Text> & Pick<Text, 'textAlign'>): StyleInfo => ({
  justifyContent: placeInRow(items, 'space-between'),
});

/** The content of a bar's or list's `frame`; `layout` is a class of the style sheet. */
export const laidOut = (layout: string, content: unknown, own: StyleInfo = {}): TemplateResult =>
  html`<div class="nav-items ${layout}" style=${inlineStyle(own)}>${content}</div>`;

/** The panel of a bar whose selected item has a fill of its own. */
export class SelectedFillSettings<C extends ItemGroup> extends PropertiesPanel<C> {
  override sections() {
    return [this.section('Selected item', this.fillControls('Selected', 'selectedFill'))];
  }
}
