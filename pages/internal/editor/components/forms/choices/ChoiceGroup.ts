/*
 * Draws one choice for each item of a list and reports the drawn ones as pressable areas.
 * Subclasses supply the `role` and, through `tickOf`, the mark in front of each label. Layout and
 * gap feed `draw`, and both a changed text and a changed layout lead to a new measurement of the
 * frame.
 */
import { keepingCorner } from '#editor/model/fit.ts';
import type { Pressable } from '#editor/model/QZ_Component.ts';
import type { ShownListItem } from '../../base/kind.ts';
import {
  dropDown,
  font,
  frame,
  item,
  items,
  itemsOf,
  PropertiesPanel,
  pixelRow,
  QZ_Component,
  row,
  tones,
  withProperties,
} from '../../base/kind.ts';
import { sized, within } from '../field.ts';
import { fitContent, fittingContent } from './fit-content.ts';

const layouts = { vertical: 'In a column', horizontal: 'In a row' };

/** Choices below or beside each other, one for each line of the text. */
export abstract class ChoiceGroup extends withProperties(
  QZ_Component,
  { gap: 10, layout: 'vertical' as keyof typeof layouts },
  items('First option\nSecond option\nThird option'),
  font({ fontColor: tones.ink }),
  sized(140, 76),
) {
  protected abstract readonly role: Pressable['role'];

  protected abstract tickOf(item: ShownListItem): unknown;

  override pressables(): Pressable[] {
    const { element, role } = this;
    return itemsOf(this).flatMap(({ index, isSelected }) => {
      // An item that isn't in the page has no box to press, so it is left out.
      const drawn = element.querySelector(`[data-item="${index}"]`);
      return drawn ? { role, isTicked: isSelected, words: drawn.textContent, box: drawn.getBoundingClientRect(), item: index } : [];
    });
  }

  override draw() {
    const isRow = this.layout === 'horizontal';
    const choices = itemsOf(this).map((choice) => item(choice, isRow ? undefined : { flex: 'none' }, this.tickOf(choice)));
    // The default gap of 10 becomes 18 in a row; a negative one counts as 0.
    const gap = within(this.gap, 0);
    // Side by side, a label must stand nearer to its own box than to the next one.
    return frame(this, choices, isRow ? { gap: `${gap + 8}px` } : { gap: `${gap}px`, flexDirection: 'column', alignItems: 'stretch' });
  }

  override followText({ esize }: Pick<this, 'esize'>) {
    // The present size is the least allowed, so a longer text enlarges the group and a shorter one
    // doesn't shrink it.
    return fittingContent(this, esize);
  }
}

export class ChoiceGroupSettings<Group extends ChoiceGroup> extends PropertiesPanel<Group> {
  override controls(): unknown[] {
    const write = (layout: keyof typeof layouts) =>
      this.edit((group) => keepingCorner(group, () => fitContent(Object.assign(group, { layout }))));
    return [
      row('Layout', dropDown('Layout', { value: this.components.at(-1)?.layout, write }, layouts)),
      pixelRow('Gap', this.property('gap')),
    ];
  }
}
