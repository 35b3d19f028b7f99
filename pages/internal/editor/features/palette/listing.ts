import { keysWaitFor } from '#common/utils/keys.ts';
import type { Placeable } from '../../canvas/input/start-placing.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';
import { needsAssets } from '../../model/saved/copy-document.ts';
import { builtInGroups } from './built-in.ts';
import type { ComponentList } from './ComponentList.ts';
import { asInstance, newCopy, newKind } from './new-content.ts';
import { searchItems } from './search-items.ts';

/** Lists the shown category, and places an item that is picked. */
export const paletteListingOperations = {
  get compArray(): readonly QZ_ComponentItem[] {
    return Object.values(this.groups ?? {}).flat();
  },

  /** The best match first. Beside what the project has saved, and where a pack has nothing, what comes with the editor is found too. */
  get found(): readonly QZ_ComponentItem[] {
    const found = searchItems(this.search, this.compArray);
    if (found.length > 0 && this.currentCategory !== this.editor.projectObj?.id) return found;
    const common = Object.values(builtInGroups('featured') ?? {}).flat();
    return [...found, ...searchItems(this.search, common)];
  },

  searchComponentHandler(search: string): void {
    this.search = search;
    this.redraw();
  },

  /** Opens all groups, or closes them when one is open. */
  toggleCategoryHandler(): void {
    const opens = this.openGroups.size === 0;
    this.openGroups.clear();
    if (opens) for (const name of Object.keys(this.groups ?? {})) this.openGroups.add(name);
    this.redraw();
  },

  /** Adds the first item that the search has found. */
  addComponentHandler(): void {
    const [first] = this.search.trim() ? this.found : this.compArray;
    if (first) void this.addItem(first);
  },

  /** Adds an item near the middle of what the user sees. */
  async addItem(item: QZ_ComponentItem): Promise<void> {
    const { search } = this;
    this.editor.stopEditingText();
    const placeable = this.editor.isHandlingPointer ? await keysWaitFor(this.load(item)) : null;
    if (!placeable || !this.editor.isHandlingPointer) return;
    this.place(placeable);
    for (const component of placeable.components) component.beginAs?.(search);
  },

  /** What is ready-made comes in the kit that is chosen, a symbol as an instance; what a pack holds as a copy, for which the project gets the pictures and fonts. */
  async load({ n, l, data, packid }: QZ_ComponentItem): Promise<Placeable | null> {
    const { editor } = this;
    if (data === undefined) return newKind(editor, editor.inFidelity(n));
    if (!packid)
      return newCopy(
        editor,
        data.replaceAll(/(?<= type=")QZ_\w+/g, (type) => editor.inFidelity(type)),
      );
    if (packid === editor.projectObj?.id) return newCopy(editor, editor.EDITCOMPMODE ? data : asInstance(data, n, l));
    const copy = await newCopy(editor, data);
    return copy && packid && needsAssets(data) ? { ...copy, add: (x, y) => void editor.loadPackComponent(n, x, y, packid) } : copy;
  },
} satisfies ThisType<ComponentList>;
