/*
 * Lists the items of a single component, each with a box to select it, a button for its icon, or
 * both. Which of them appear depends on the properties that the component has. Selection is kept
 * either as a list of indexes or as one index, and icons as an object keyed by item index; each
 * change writes a new list, index or object through the property.
 */
import { html } from 'lit';
import { htmlDecode } from '#common/utils/escaping.ts';
import { checkBox, choice, type Property } from '#common/widgets/controls.ts';
import { type ItemChoices, type Items, itemsOf, type ShownListItem } from '../base/items.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import { iconButton, iconSides } from './icon-box.ts';

/** The items of one component: which are selected, and the icon of each. */
export class QZ_IconAssignSettings extends SettingsPart<Pick<Items, 'text' | 'linkArray'> & ItemChoices> {
  override readonly title = 'Items';
  override readonly icon = 'list';
  override readonly needs = 'linkArray';

  override get isNeeded() {
    return super.isNeeded && this.components.length === 1 && this.has('text') && (this.canSelect || this.has('iconArray'));
  }

  private get canSelect(): boolean {
    return this.has('selectedIndex') || this.has('selectedIndexes');
  }

  override controls() {
    const all = this.components.flatMap(itemsOf);
    return [
      all.map((item) => this.itemRow(item)),
      this.has('iconPlace') && all.some(({ icon }) => icon) && choice('Icon side', this.property('iconPlace'), iconSides),
      html`<button class="qz-btn is-wide" @click=${() => this.editor.editText()}>Edit items</button>`,
    ];
  }

  private itemRow(item: ShownListItem) {
    // An item whose decoded text is blank is named by its place, counted from 1: index 0 becomes
    // `Item 1`.
    const name = htmlDecode(item.text).trim() || `Item ${item.index + 1}`;
    return html`<div class="qz-line is-wide editor-item">
      ${this.canSelect ? checkBox(name, this.selection(item)) : html`<span class="qz-clip">${name}</span>`}
      ${this.has('iconArray') ? iconButton(`Icon of ${name}`, this.iconOf(item)) : ''}
    </div>`;
  }

  private selection({ index, isSelected }: ShownListItem): Property<boolean> {
    const write = (selects: boolean) => {
      // This is undefined for a component without a list of indexes, which sends the change to the
      // single index below.
      const others = this.value('selectedIndexes')?.filter((other) => other !== index);
      // Taking the index out first prevents duplicates. Selecting 2 in [0, 3] gives [0, 2, 3], and
      // deselecting 3 gives [0]. The comparison by number is needed, as a plain sort would put 10
      // before 2.
      if (others) this.property('selectedIndexes').write(selects ? [...others, index].sort((one, other) => one - other) : others);
      else this.property('selectedIndex').write(selects ? index : -1);
    };
    return { value: isSelected, write };
  }

  private iconOf({ index, icon }: ShownListItem): Property<string> {
    const write = (chosen: string) => {
      // The old entry is left out of a copy, so an empty choice removes the key instead of storing
      // a blank icon. The icons of other items keep their indexes.
      const { [index]: _, ...others } = this.value('iconArray') ?? {};
      this.property('iconArray').write(chosen ? { ...others, [index]: chosen } : others);
    };
    return { value: icon, write };
  }
}
