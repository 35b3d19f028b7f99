/*
 * Draws a field with its chosen item and an arrow, and the whole list below while `showList` is
 * set. The list counts towards the component's own height, so opening it from the panel measures
 * the field again, and closing it goes back to `closedHeight`. Subclasses add the borders and may
 * bring an `icon` for the arrow.
 */
import { keepingCorner } from '#editor/model/fit.ts';
import { finish } from '#editor/model/sharing/in-steps.ts';
import {
  checkBox,
  colorRow,
  frame,
  glyph,
  html,
  inlineStyle,
  item,
  itemIcons,
  items,
  itemsOf,
  PropertiesPanel,
  pixelRow,
  QZ_Component,
  selectedItem,
  tones,
  withProperties,
} from '../../base/kind.ts';
import '../forms.css';
import { entry, fieldPaper, sized, within } from '../field.ts';
import { fittingContent } from './fit-content.ts';

/** A field that shows the chosen one of its items, and below it all of them while it is open. */
export abstract class DropdownField extends withProperties(
  QZ_Component,
  fieldPaper(),
  entry(''),
  items('First option\nSecond option\nThird option'),
  itemIcons(),
  selectedItem(),
  { selectedItemColor: tones.ink, gap: 12, showList: false },
  sized(240, 40),
) {
  override readonly hasThemes = true;

  /** The height of the field alone, with its borders. */
  get closedHeight(): number {
    // At a font size of 14 this is 18 + 22 = 40.
    return Math.round(this.fontSize * 1.3) + 22;
  }

  override draw() {
    const { showList, selectedItemColor: color } = this;
    const all = itemsOf(this);
    const sides = `${within(this.textPadding, 0)}px`;
    // Without a selection the first item is shown, but not in the chosen item's colour. An empty
    // list leaves just the arrow.
    const chosen = all.find(({ isSelected }) => isSelected) ?? all[0];
    const arrow = glyph((this as { icon?: string }).icon ?? (showList ? 'fa-chevron-up' : 'fa-chevron-down'));
    const head = inlineStyle({ paddingInline: sides, height: showList ? `${this.closedHeight - 2}px` : '100%' });
    // Half the gap goes above and half below each item, so 12 gives 6 and 6.
    const padding = `${within(this.gap, 0) / 2}px ${sides}`;
    const list = () => all.map((one) => item(one, one.isSelected ? { padding, color, background: 'rgb(128 128 128 / 14%)' } : { padding }));
    const content = html`<div class="form-head" style=${head}>${chosen && item(chosen, chosen.isSelected ? { color } : {})}${arrow}</div>
      ${showList ? html`<div class="form-list">${list()}</div>` : ''}`;
    return frame(this, content, { display: 'block', padding: 0 });
  }

  override *followText() {
    if (!this.showList) return;
    // The measurement sets both sides, so the width is kept here and put back; just the height
    // follows the list.
    const { width } = this;
    yield* fittingContent(this);
    this.width = width;
  }
}

export class DropdownSettings extends PropertiesPanel<DropdownField> {
  override controls() {
    // An open list stays as high as its items.
    const open = (showList: boolean) =>
      this.edit((field) => keepingCorner(field, () => finish(Object.assign(field, { showList, height: field.closedHeight }).followText())));
    return [
      checkBox('Show the list', { value: this.value('showList'), write: open }, { width: 'wide' }),
      pixelRow('Gap', this.property('gap')),
      colorRow('Chosen item', this.property('selectedItemColor')),
    ];
  }
}
