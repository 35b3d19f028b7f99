import type { DesignPage } from '#contract/powerups/design.ts';
import { DesignCanvas } from '../../design/DesignCanvas.ts';

/** In milliseconds for each frame: more would be felt while somebody works. */
const budget = 6;

/** Small pictures of scenes, whole where there is room. They are drawn a few at a time, and again only when something on them has changed. */
export class Thumbs {
  private readonly thumbs = new Map<string, { readonly canvas: DesignCanvas; scene: DesignPage; key: string }>();
  private readonly due = new Set<string>();
  private frame = 0;

  of(scene: DesignPage): SVGSVGElement {
    const known = this.thumbs.get(scene.id);
    if (known?.scene === scene) return known.canvas.svg;
    const { dur, trans, cam, vo, ...drawn } = scene;
    const key = JSON.stringify(drawn);
    if (known?.key === key) {
      known.scene = scene;
      return known.canvas.svg;
    }
    const canvas = known?.canvas ?? new DesignCanvas();
    canvas.svg.setAttribute('preserveAspectRatio', 'xMidYMid slice');
    canvas.svg.style.setProperty('--proportion', String(scene.w / scene.h));
    this.thumbs.set(scene.id, { canvas, scene, key });
    this.drawSoon(scene.id);
    return canvas.svg;
  }

  /** Lets go of the scenes that are gone. */
  keep(scenes: readonly DesignPage[]): void {
    for (const id of this.thumbs.keys()) if (!scenes.some((scene) => scene.id === id)) this.thumbs.delete(id);
  }

  private drawSoon(id: string): void {
    this.due.add(id);
    this.frame ||= requestAnimationFrame(() => this.drawSome());
  }

  private drawSome(): void {
    this.frame = 0;
    const start = performance.now();
    for (const id of this.due) {
      this.due.delete(id);
      const thumb = this.thumbs.get(id);
      // Letters, icons and pictures come later.
      thumb?.canvas.draw(thumb.scene, (until) => void until.finally(() => this.drawSoon(id)));
      if (performance.now() - start > budget) break;
    }
    if (this.due.size > 0) this.frame = requestAnimationFrame(() => this.drawSome());
  }
}
