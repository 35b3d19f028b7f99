/*
 * Shows three trees: one with all its handlers, one with ten thousand layers, and one that starts
 * renaming by itself. They are built and filled once when the module loads, so selection, open
 * folders and hidden marks outlast a new drawing. The template places their elements.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { Tree, type TreeItem } from '#common/widgets/lists/tree.ts';
import { notice } from '#common/widgets/notice.ts';

export const title = 'Tree';

interface Layer extends TreeItem {
  isHidden?: boolean;
}

/**
 * The id is the label without its spaces, so "Sign up" becomes "Signup", and labels must differ by
 * more than spaces within one tree. The extra fields are spread last and can replace the defaults,
 * as the folder icon does.
 */
const page = (label: string, more: Partial<Layer> = {}): Layer => ({ id: label.replaceAll(' ', ''), label, icon: 'layout', ...more });

const pages = new Tree<Layer>({
  label: 'Pages',
  onSelect: (items) => notice(`${items.length} selected`),
  onRename: (_item, name) => notice(`Renamed to ${name}`),
  // A move to the top level comes without a parent, hence the fallback text. Only the first of the
  // moved items is named.
  onMove: (items, parent) => notice(`${items[0]?.label} moved to ${parent?.label ?? 'the top'}`),
  // Refuses Receipt as a parent and lets everything else through, the top level included, because
  // an undefined id differs from 'Receipt'.
  canMove: (_items, parent) => parent?.id !== 'Receipt',
  tools: (item) => {
    const toggle = () => {
      // The mark is changed on the item itself, which the tree cannot notice, so redraw has to
      // follow to bring the icon and the pressed state up to date.
      item.isHidden = !item.isHidden;
      pages.redraw();
    };
    return html`<button class="qz-tool is-small" aria-label="Hide" aria-pressed=${item.isHidden ?? false} @click=${toggle}>
      ${icon(item.isHidden ? 'eye-off' : 'eye')}
    </button>`;
  },
});
pages.items = [
  page('Shop', { icon: 'folder', children: [page('Cart'), page('Sign up', { children: [page('Confirm the address')] }), page('Payment')] }),
  page('Drafts', { icon: 'folder', children: [page('Old cart')] }),
  page('Receipt', { isHidden: true }),
  page('A page with a name that is much longer than the panel is wide'),
];
// These are ids, not labels. Selecting and closing come after the items are set, since they refer
// to them; index 1 below is the Drafts folder.
pages.select(['Signup', 'Payment']);
pages.setOpen(pages.items[1] as Layer, false);

const many = new Tree({ label: 'Ten thousand', onMove: () => {} });
// A hundred groups of a hundred layers make 10,000 layers besides the groups. The group number is
// part of a layer's id, so "Layer 1" is "0-0" in the first group and "1-0" in the second, and ids
// stay unique though labels repeat.
many.items = Array.from({ length: 100 }, (_, group) => ({
  id: `${group}`,
  label: `Group ${group + 1}`,
  icon: 'folder',
  children: Array.from({ length: 100 }, (_, index) => ({ id: `${group}-${index}`, label: `Layer ${index + 1}`, icon: 'square' })),
}));

const renaming = new Tree({ label: 'Renaming', onRename: () => {} });
renaming.items = [page('Cart'), page('Payment')];

export const template = (): TemplateResult => {
  // The delay gives the caller time to place the tree before its name field opens. It runs again
  // with each drawing.
  setTimeout(() => renaming.rename('Payment'), 100);
  return html`<section>
      <h2 class="qz-heading">Pages</h2>
      <div class="qz-on-bench" style="height: 300px">${pages.element}</div>
    </section>
    <section>
      <h2 class="qz-heading">Ten thousand items</h2>
      <div class="qz-on-bench" style="height: 300px">${many.element}</div>
    </section>
    <section>
      <h2 class="qz-heading">Renaming</h2>
      <div class="qz-on-bench" style="height: 300px">${renaming.element}</div>
    </section>`;
};
