import type { AtelionController } from '../AtelionController.ts';
import type { SideBarName } from '../side-bars/SideBars.ts';

/** The bar beside the open workspace, whose code arrives when it is first opened. */
export const sideBarOperations = {
  /** The bar that is open closes. */
  async toggleSideBar(name: SideBarName): Promise<void> {
    const { SideBars } = await import('../side-bars/SideBars.ts');
    this.sideBars ??= new SideBars(this);
    this.sideBar = this.sideBar === name ? null : name;
    if (this.sideBar && this.openSpace) this.sideBars.open(this.sideBar, this.openSpace);
    this.main.redraw();
  },

  closeSidebarHandler(): void {
    this.sideBar = null;
    this.main.redraw();
  },

  drawSideBar(): unknown {
    const { sideBar, openSpace } = this;
    return sideBar && openSpace && !this.globalSearchText ? this.sideBars?.draw(sideBar, openSpace) : undefined;
  },
} satisfies ThisType<AtelionController>;
