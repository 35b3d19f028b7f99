import { finish, type InSteps } from '#editor/model/sharing/in-steps.ts';
import type { QZ_Component } from '../../base/kind.ts';

/** Gives a component the size that its `frame` needs, and no less than `least`. */
export function fitContent(component: QZ_Component, least?: Size): void {
  finish(fittingContent(component, least));
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The same for one of many: it rests between what it writes in the page and what it reads of its layout. */
export function* fittingContent(component: QZ_Component, least: Size = { width: 1, height: 1 }): InSteps<void> {
  component.renderNow();
  const drawing = component.element.querySelector<HTMLElement>('.kind-frame');
  if (!drawing?.isConnected) return;
  Object.assign(drawing.style, { width: 'max-content', height: 'max-content' });
  yield;
  // Both are rounded, and half a pixel less would cut a label short.
  const [width, height] = [drawing.offsetWidth + 1, drawing.offsetHeight + 1];
  yield;
  Object.assign(drawing.style, { width: '', height: '' });
  component.esize = { width: Math.max(least.width, width), height: Math.max(least.height, height) };
}

/** The look of a `frame` whose items may have several lines. */
export const wrapping = ({ wrapsItems }: { readonly wrapsItems: boolean }) => (wrapsItems ? { '--label-space': 'normal' } : {});

/**
 * Fits a list to its content, as `fittingContent` does for items below each other: those that are too long for the width wrap, and only a
 * longer word widens it.
 */
export function* fittingLines(list: QZ_Component & { wrapsItems: boolean }, given: Size): InSteps<void> {
  list.wrapsItems = false;
  yield* fittingContent(list, given);
  if (list.width <= given.width) return;
  list.wrapsItems = true;
  list.renderNow();
  const drawing = list.element.querySelector<HTMLElement>('.kind-frame');
  if (!drawing?.isConnected) return;
  drawing.style.width = 'min-content';
  yield;
  const width = Math.max(given.width, drawing.offsetWidth + 1);
  yield;
  Object.assign(drawing.style, { width: `${width}px`, height: 'max-content' });
  yield;
  const height = Math.max(given.height, drawing.offsetHeight + 1);
  yield;
  Object.assign(drawing.style, { width: '', height: '' });
  list.esize = { width, height };
}
