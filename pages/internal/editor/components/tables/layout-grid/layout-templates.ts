/*
 * Describes ready-made layouts as nested boxes and offers them in a popover, one category at a
 * time. A layout is a function, so each preview and each pick builds boxes of its own with new
 * ids. The picked one goes to `apply` as a list with one outer box, and what becomes of the former
 * boxes is up to the caller.
 */
import { html, render } from 'lit';
import { choice } from '#common/widgets/controls.ts';
import { openPopover } from '#common/widgets/popover.ts';
import { drawBoxes, type LayoutBox, newBox } from './boxes.ts';

/** Each box has its share of the room, in per cent. */
const beside = (share: number, ...children: LayoutBox[]) => group('horizontal', share, children);
const below = (share: number, ...children: LayoutBox[]) => group('vertical', share, children);
/**
 * Boxes without children; the group around them decides whether a share counts as width or height.
 */
const leaves = (...shares: number[]) => shares.map((share) => below(share));

function group(type: LayoutBox['type'], share: number, children: LayoutBox[]): LayoutBox {
  // A child fills its parent across the direction of the flow and keeps its share along it. In
  // `beside(100, ...leaves(50, 50))` both children end up 50 wide and 100 high.
  const fitted = children.map((child) => ({ ...child, [type === 'horizontal' ? 'heightValue' : 'widthValue']: '100' }));
  // The share is set on both sides, as the parent is not known yet; the parent then resets one of
  // them. Only boxes without children show a border.
  return newBox(type, { widthValue: String(share), heightValue: String(share), border: children.length === 0, children: fitted });
}

const categories = { basic: 'Basic', website: 'Website', app: 'App' };

const layoutTemplateCollection: Record<keyof typeof categories, Record<string, () => LayoutBox>> = {
  basic: {
    'Two columns': () => beside(100, ...leaves(50, 50)),
    'Three columns': () => beside(100, ...leaves(33, 33, 33)),
    'Three rows': () => below(100, ...leaves(33, 33, 33)),
    // Two rows, each 50 high and 100 wide, with two boxes in each that are 50 wide and 100 high.
    Quarters: () => below(100, beside(50, ...leaves(50, 50)), beside(50, ...leaves(50, 50))),
  },
  website: {
    'Header and footer': () => below(100, ...leaves(15, 73, 12)),
    'Side bar': () => below(100, below(15), beside(73, ...leaves(25, 75)), below(12)),
    'Two side bars': () => below(100, below(15), beside(73, ...leaves(20, 60, 20)), below(12)),
    'Landing page': () => below(100, ...leaves(12, 48), beside(40, ...leaves(33, 33, 33))),
  },
  app: {
    Dashboard: () => beside(100, below(20), below(80, beside(35, ...leaves(33, 33, 33)), below(65))),
    'List and detail': () => beside(100, ...leaves(15, 30, 55)),
    Editor: () => below(100, below(12), beside(88, ...leaves(18, 60, 22))),
    Gallery: () => below(100, below(14), beside(43, ...leaves(33, 33, 33)), beside(43, ...leaves(33, 33, 33))),
  },
};

/** Offers ready-made layouts beside a button. */
export function layoutTemplateSelectionPopup(anchor: HTMLElement, apply: (boxes: LayoutBox[]) => void): void {
  const element = Object.assign(document.createElement('div'), {
    className: 'qz-popover layout-templates',
    role: 'dialog',
    ariaLabel: 'Layouts',
  });
  const item = ([name, make]: [string, () => LayoutBox]) => {
    const take = () => {
      element.hidePopover();
      apply([make()]);
    };
    return html`<button class="layout-template" @click=${take}><span aria-hidden="true">${drawBoxes([make()])}</span>${name}</button>`;
  };
  // Also the `write` of the category choice, so another category is drawn into the same element
  // while the popover stays open.
  const show = (value: keyof typeof categories) =>
    render([choice('Category', { value, write: show }, categories), Object.entries(layoutTemplateCollection[value]).map(item)], element);
  show('basic');
  openPopover(anchor, element);
}
