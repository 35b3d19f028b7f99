import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { clamp } from '#contract/clamp.ts';
import { QZ_WorkspaceSidebar } from '#editor/window/QZ_WorkspaceSidebar.ts';
import { storeHidden } from '../hidden.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';

const slideTime = 300;

/** The sidebar comes and goes, by the user's choice or to leave room for the canvas. */
export const dockingOperations = {
  isOpen: (): boolean => QZ_WorkspaceSidebar.isOpen(),

  /** Opens or closes the sidebar. With `auto` the program has decided, which is not remembered. */
  setOpen(open: boolean, auto = false): void {
    const { classList } = document.body;
    if (!auto) {
      this.autoHidden = false;
      this.keepOpen = open;
      if (!qz_main.autopilotController?.acting()) storeHidden(!open);
    }
    if (this.element.querySelector('[aria-haspopup][aria-expanded="true"]')) closePopovers();
    if (!open && this.element.contains(document.activeElement)) focusCanvas(this.element);
    clearTimeout(this.timers.slide);
    classList.add('qzWSAnim');
    classList.toggle('qzWSOpen', open);
    // What hangs on the width of the canvas may make up for that.
    classList.toggle('qzWSAside', this.autoHidden);
    this.timers.slide = window.setTimeout(() => {
      classList.remove('qzWSAnim');
      qz_main.interfaceResize?.();
      this.fitCanvas();
    }, slideTime);
    this.redraw();
    this.editor.redraw();
  },

  followCanvas(): void {
    const { canvas, lifetime: signal } = this.editor;
    // After a preview the panels first take their room again.
    const fit = () => void this.editor.whenSidesRest().then(() => signal.aborted || this.fitCanvas());
    const observer = new ResizeObserver(fit);
    observer.observe(canvas.holder);
    // Nothing moves away from under a held pointer.
    addEventListener('pointerup', fit, { signal, capture: true });
    const press = ({ clientX, pointerType, target }: PointerEvent) => {
      const { left } = canvas.holder.getBoundingClientRect();
      const isBeside = pointerType !== 'touch' && clientX < left && !this.element.contains(target as Node);
      this.comesBackFrom = isBeside ? left : 0;
    };
    const leave = ({ type, clientX }: PointerEvent) => {
      if (this.comesBackFrom === 0 || (type === 'pointermove' && clientX < this.comesBackFrom)) return;
      this.comesBackFrom = 0;
      fit();
    };
    addEventListener('pointerdown', press, { signal, capture: true });
    addEventListener('pointermove', leave, { signal, capture: true, passive: true });
    document.documentElement.addEventListener('pointerleave', leave, { signal });
    signal.addEventListener('abort', () => observer.disconnect());
  },

  /** Steps aside while the canvas is cramped, unless the user has opened it then, and comes back afterwards. */
  fitCanvas(): void {
    if (document.body.matches('.qzWSAnim, :active')) return;
    const { canvas, splitterPosition, isEditing, CURRENTMODE } = this.editor;
    if (canvas.holder.offsetWidth === 0) return;
    // What other modes of a wireframe give or take of the room comes back with their end.
    if (!qz_main.IDEAMODE && (!isEditing || CURRENTMODE !== '')) return;
    // On a board the properties come and go with each selection: were their room not counted, so would the sidebar. The same holds for
    // what other modes show in their place, unless it is wider. Beside a screen they always stand.
    const side = (qz_main.IDEAMODE && document.querySelector<HTMLElement>('.editor-right-side')?.offsetWidth) || 0;
    const width = canvas.holder.offsetWidth + (side > (splitterPosition[''] ?? 0) ? 0 : side);
    const dockedWidth = this.isOpen() ? width : width - this.element.offsetWidth;
    // A little more is needed to come back, or it would come and go for ever.
    const least = innerWidth / 2 + (this.isOpen() ? 0 : 16);
    const isCramped = dockedWidth < least || Boolean(document.querySelector('.board-window > #qzFramePalettePanel')?.checkVisibility());
    if (!isCramped) this.keepOpen = false;
    const moves = this.isOpen() ? isCramped && !this.keepOpen : this.autoHidden && !isCramped;
    if (!moves || (!isCramped && this.comesBackFrom > 0)) return;
    this.autoHidden = isCramped;
    const left = qz_main.IDEAMODE ? 0 : this.wayIntoRoom(isCramped);
    this.setOpen(!isCramped, true);
    if (left === 0) return;
    // A screen that nobody has touched goes there by itself.
    void this.editor.whenSidesRest().then(() => this.editor.viewportStateController.untouched || canvas.holder.scrollBy({ left }));
  },

  /**
   * How far the canvas scrolls to keep a screen in the middle of its room, which is about to become wider or narrower on the left. One that
   * has been left beside the middle, as by a panel that has closed, comes nearer to it and never further away.
   */
  wayIntoRoom(isWider: boolean): number {
    const { holder, area } = this.editor.canvas;
    const most = (this.element.offsetWidth / 2) * (isWider ? 1 : -1);
    const [room, screen] = [holder.getBoundingClientRect(), area.getBoundingClientRect()];
    if (screen.width > room.width) return most;
    const beside = screen.left + screen.width / 2 - room.left - room.width / 2;
    return clamp(beside + most, Math.min(0, most), Math.max(0, most));
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;
