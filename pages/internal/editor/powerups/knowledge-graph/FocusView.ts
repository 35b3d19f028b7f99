import type { PowerUp } from '../base/PowerUp.ts';

const [closest, widest] = [3, 0.3];

/** How the drawing is zoomed and moved in focus mode, where it has the whole window. */
export class FocusView {
  focusZoom = 1;
  focusPanX = 0;
  focusPanY = 0;

  constructor(private readonly powerUp: PowerUp) {
    powerUp.ground.addEventListener('wheel', (event) => this.turnWheel(event), { passive: false });
  }

  /** The transform of the drawing, about its middle. */
  get transform(): string {
    return this.powerUp.presence.isFocused ? `translate(${this.focusPanX}px, ${this.focusPanY}px) scale(${this.focusZoom})` : '';
  }

  reset(): void {
    this.focusZoom = 1;
    this.focusPanX = 0;
    this.focusPanY = 0;
  }

  private turnWheel(event: WheelEvent): void {
    if (!this.powerUp.presence.isFocused) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.ctrlKey || event.metaKey) {
      const zoom = this.focusZoom + (event.deltaY > 0 ? -0.05 : 0.05);
      this.focusZoom = Math.max(widest, Math.min(closest, Math.round(zoom * 100) / 100));
    } else {
      this.focusPanX -= event.deltaX;
      this.focusPanY -= event.deltaY;
    }
    this.powerUp.redraw();
  }
}
