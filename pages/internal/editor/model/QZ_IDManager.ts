import { guidGenerator } from '../../common/utils/ids.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import type { QZ_Page } from './QZ_Page.ts';

/** Hands out and checks the ids of components. */
export const QZ_IDManager = {
  /** Gives the component a new id on the canvas; adding it to the page is the caller's. */
  generateComponentID(component: QZ_Component): string {
    component.eid = guidGenerator();
    return component.eid;
  },

  deleteID(page: QZ_Page, eid: string): null {
    page.removeComponent(eid);
    return null;
  },

  /** Whether the page has no such component yet. */
  IsIDGood: (page: QZ_Page, eid: string): boolean => page.getComponentByID(eid) === null,
  IsCIDGood: (page: QZ_Page, cid: string): boolean => page.getComponentByCID(cid) === null,
};
