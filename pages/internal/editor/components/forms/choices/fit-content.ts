import type { QZ_Component } from '../../base/kind.ts';

/** Gives a component the size that its `frame` needs, and no less than `least`. */
export function fitContent(component: QZ_Component, least = { width: 1, height: 1 }): void {
  component.renderNow();
  const drawing = component.element.querySelector<HTMLElement>('.kind-frame');
  if (!drawing?.isConnected) return;
  Object.assign(drawing.style, { width: 'max-content', height: 'max-content' });
  // Both are rounded, and half a pixel less would cut a label short.
  const [width, height] = [drawing.offsetWidth + 1, drawing.offsetHeight + 1];
  Object.assign(drawing.style, { width: '', height: '' });
  component.esize = { width: Math.max(least.width, width), height: Math.max(least.height, height) };
}
