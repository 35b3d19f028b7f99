import type { Point } from '../../common/utils/geometry.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';

/** Components come to a page and leave it. */
export const addingOperations = {
  /** Puts a component on a page and draws it. */
  addComponent(component: QZ_Component, page: QZ_Page): void {
    page.addComponent(component);
  },

  /** Takes a component off the open page. Undo and co-editors are the caller's. */
  removeComponent(component: QZ_Component): void {
    this.page?.removeComponent(component.eid);
  },

  /** Where a new component goes on the visible part of the page. */
  getInitialPlacement(): Point {
    const { width, height } = this.pageSize;
    const isSizeless = this.projectObj?.sizeType === 'sizeless';
    return { x: !isSizeless && width < 100 ? width / 2 : 100, y: !isSizeless && height < 100 ? height / 2 : 100 };
  },
} satisfies ThisType<EditorController>;
