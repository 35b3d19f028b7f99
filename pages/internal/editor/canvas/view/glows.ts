import './glows.css';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** A ring around a component on which the AI works. */
export interface Glow {
  readonly el: HTMLElement;
  readonly comp: QZ_Component;
  /** The component's box at the last step. */
  key: string;
}

export const glowOperations = {
  /** Notes that a job on a component begins or ends. While it goes on, leaving the project warns, and the component glows. */
  setCompGenerating(eid: string, on: boolean): void {
    if (!eid) return;
    if (!on) {
      this.genPending.delete(eid);
      this.hideGenGlow(eid);
      return;
    }
    this.genPending.set(eid, Date.now());
    const comp = this.getComponentById(eid);
    if (this.genGlows.has(eid) || !comp?.onPage?.layer?.isConnected) return;
    const el = Object.assign(document.createElement('div'), { className: 'qzGenGlow' });
    for (const side of ['top', 'right', 'bottom', 'left']) {
      const strip = Object.assign(document.createElement('div'), { className: `qzGenGlowEdge qzGenGlowEdge-${side}`, title: 'Hide glow' });
      strip.addEventListener('pointerdown', (event) => {
        event.stopPropagation();
        this.hideGenGlow(eid);
      });
      el.append(strip);
    }
    this.genGlows.set(eid, { el, comp, key: '' });
    if (this.genGlowFrame === null) this.syncGenGlows();
  },

  /** The job goes on. */
  hideGenGlow(eid: string): void {
    this.genGlows.get(eid)?.el.remove();
    this.genGlows.delete(eid);
  },

  /** Lets each glow follow its component, now and in every frame while there is one. */
  syncGenGlows(): void {
    this.genGlowFrame = null;
    for (const [eid, glow] of this.genGlows) {
      const { el, comp } = glow;
      if (!comp.onPage?.layer?.isConnected) {
        this.hideGenGlow(eid);
        continue;
      }
      const { element, x, y, width, height, angle } = comp;
      if (el.parentElement !== element.parentElement) element.after(el);
      if (el.style.zIndex !== element.style.zIndex) el.style.zIndex = element.style.zIndex;
      const key = [x, y, width, height, angle].join();
      if (key === glow.key) continue;
      glow.key = key;
      Object.assign(el.style, { left: `${x}px`, top: `${y}px`, width: `${width}px`, height: `${height}px`, rotate: `${angle}deg` });
    }
    if (this.genGlows.size > 0) this.genGlowFrame = requestAnimationFrame(() => this.syncGenGlows());
  },
} satisfies ThisType<WritableEditor>;
