import type { Box } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Group } from '../../model/QZ_Group.ts';
import type { EditorController } from '../EditorController.ts';

/** Finding components and pages. */
export const findingOperations = {
  /** The service may have yet to hear that this window has cut a thread from a page: then that page does not count. */
  async findStandingThreads(cids: string[]): Promise<ReadonlySet<string>> {
    const { findStanding } = await import('./standing-threads.ts');
    return findStanding(this, { cids, edit: null }, (eid) => qz_main.rtc?.isKept(eid) === true);
  },

  guidGenerator,

  getComponentById(eid: string): QZ_Component | null {
    return this.page?.getComponentByID(eid) ?? null;
  },

  getComponentByCId(cid: string): QZ_Component | null {
    return this.page?.getComponentByCID(cid) ?? null;
  },

  /** The one whose top left corner is nearest; of two the lower one. A picture of the page does not count what is hidden. @public */
  findComponentClosestTo(x: number, y: number): (Box & { component: QZ_Component }) | null {
    const distance = (component: QZ_Component) => Math.hypot(component.x - x, component.y - y);
    const all = this.page?.childComponents.data.filter(({ HIDE }) => !(HIDE && this.RENDER)) ?? [];
    if (all.length === 0) return null;
    const component = all.reduce((best, next) => (distance(next) < distance(best) ? next : best));
    return { component, x: component.x, y: component.y, width: component.width, height: component.height };
  },

  /** Finds a component on the open page first, then on its masters. The `cid` stands in for a link id that this window has not heard of. */
  getComponentByLid(lid: string): QZ_Component | null {
    if (!lid) return null;
    for (const page of this.loadedPages) {
      const found = page.childComponents.data.find((component) => component.lid === lid) ?? page.getComponentByCID(lid);
      if (found) return found;
    }
    return null;
  },

  getLoadedGroupByID(gid: string): QZ_Group | null {
    for (const page of this.loadedPages) {
      const group = page.groupManager.getGroupByID(gid);
      if (group) return group;
    }
    return null;
  },
} satisfies ThisType<EditorController>;
