import { html, render } from 'lit';
import { searchField } from '#common/widgets/controls.ts';
import { TileGrid } from '#common/widgets/lists/TileGrid.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';

interface Given {
  /** The names of the icons that these words find; without a word all. */
  readonly find: (words: string) => readonly string[];
  readonly face: (name: string) => unknown;
  readonly present: string | undefined;
  readonly take: (name: string) => void;
}

/** Lets the user choose one of many icons, beside what was pressed. */
export function openIconGrid(anchor: HTMLElement, { find, face, present, take }: Given): void {
  const grid = new TileGrid<string>({
    label: 'Icons',
    name: (name) => name || 'No icon',
    face,
    isCurrent: (name) => name === present,
    take: (name) => {
      closePopover(anchor);
      take(name);
    },
  });
  const show = (words: string) => grid.show([{ size: [36, 36], items: [...find(words)] }]);
  const element = popoverElement('Icons', 'qz-tiles-popover stage-icons');
  render(
    html`<div class="qz-side-tools" @keydown=${grid.followSearch}>${searchField('Search icons', { value: '', write: show })}</div>${grid.element}`,
    element,
  );
  if (!openPopover(anchor, element)) return;
  show('');
  element.querySelector('input')?.focus();
}
