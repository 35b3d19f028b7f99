import { inNextFrame } from '#common/utils/next-frame.ts';
import { matchesSearch } from '#contract/search.ts';
import './tree-choice.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { searchField, toolButton } from '#common/widgets/controls.ts';
import { Tree, type TreeItem } from '#common/widgets/lists/tree.ts';

/** A tree in a dialog from which one item is chosen, under a field that searches it. */
export class TreeChoice<Item extends TreeItem & { readonly shide?: boolean }> {
  search = '';
  private readonly tree: Tree<Item>;
  private isFolded = false;

  /** A double click confirms the dialog. */
  constructor(label: string, items: Item[], chosenId = '') {
    const tools = ({ shide }: Item) => (shide ? html`<span class="tree-hidden" title="Hidden">${icon('eye-off')}</span>` : nothing);
    const tree = new Tree<Item>({ label, single: true, tools });
    this.tree = tree;
    tree.items = items;
    tree.select([chosenId]);
    inNextFrame(() => tree.reveal(chosenId));
    tree.element.addEventListener('dblclick', (event) => {
      if (!tree.itemAt(event) || (event.target as Element).closest('.qz-tree-toggle')) return;
      tree.element.closest('dialog')?.querySelector<HTMLElement>('.is-main')?.click();
    });
  }

  /** What is selected, or else the only item that the search finds. */
  get chosen(): Item | undefined {
    const { filter, selected } = this.tree;
    if (!filter) return selected[0];
    const found = this.tree.flat().flatMap(({ item }) => (filter(item) ? [item] : []));
    return selected.find(filter) ?? (found.length === 1 ? found[0] : undefined);
  }

  content(searchLabel: string, more: unknown = nothing): TemplateResult {
    const isNested = this.tree.items.some(({ children }) => children?.length);
    return html`<div class="tree-choice">
      <div class="qz-line">
        ${searchField(searchLabel, { value: this.search, write: (text) => this.find(text) })}
        ${isNested ? toolButton('Expand or collapse all', 'fold', () => this.fold()) : nothing}${more}
      </div>
      ${this.tree.element}
    </div>`;
  }

  private find(text: string): void {
    this.search = text;
    const words = text.trim();
    this.tree.filter = words ? ({ label }) => matchesSearch(label, words) : undefined;
  }

  private fold(): void {
    this.isFolded = !this.isFolded;
    if (this.isFolded) this.tree.collapseAll();
    else this.tree.expandAll();
  }
}
