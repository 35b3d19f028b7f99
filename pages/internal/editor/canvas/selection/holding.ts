import { isGroup, isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { carriedWith } from '../../model/riding.ts';
import type { EditorController } from '../EditorController.ts';
import { movableComponents } from './moving.ts';

/** Frames, such as sections, hold what lies on them. The work is done by `page.frames`, which comes with the first of them. */
export const holdingOperations = {
  /** The items, and what lies in the frames among them. */
  withContents(items: readonly Owner[]): Owner[] {
    return this.page?.frames?.withContents(items) ?? [...items];
  },

  /** What goes along when the selection moves. */
  get carriedComponents(): QZ_Component[] {
    const { page } = this;
    if (!page) return [];
    const own = this.selectedItems.filter((item) => !isLocked(item));
    const components = carriedWith(page, own);
    if (components.length === page.groupManager.componentsOf(own).length) return movableComponents(this);
    return page.connections.movableOf([...new Set([...components, ...page.connections.between(components)])]);
  },

  /** Whether a pointer event falls on the strip at the top of a component that carries its title. */
  onFrameTitleStrip(component: QZ_Component, event: MouseEvent): boolean {
    const strip = component.getFrameLabelOffset?.() ?? 0;
    if (strip <= 0 || !component.element.contains(event.target as Node)) return false;
    return (event.target as Element).closest('.frame-chip') !== null || this.canvas.toPage(event, this.SCALE).y - component.y < strip;
  },
} satisfies ThisType<EditorController>;

/** Whether the pointer is between the things in a frame, where a drag selects them as it does on the page. */
export function isFrameGround(editor: EditorController, item: Owner, event: MouseEvent): boolean {
  return !isGroup(item) && item.SECTION === true && !editor.onFrameTitleStrip(item, event) && editor.withContents([item]).length > 1;
}
