/*
 * Keeps the offsets of dragged topics and lets them swing back to zero, frame by frame. Dragging
 * sets an offset and redraws; release starts the frames, which go on until the released springs
 * are deleted.
 */
import type { Point } from '#common/utils/geometry.ts';

interface Spring extends Point {
  dx: number;
  dy: number;
}

/** How far topics stand from their places, on this screen alone: what was dragged springs back. */
export class Springs {
  private readonly springs = new Map<string, Spring>();
  private frame = 0;
  private heldId = '';

  constructor(private readonly draw: () => void) {}

  get areAtRest(): boolean {
    return this.springs.size === 0;
  }

  /** How far a bubble is from its place. */
  offsetOf(id: string): Point {
    return this.springs.get(id) ?? { x: 0, y: 0 };
  }

  drag(id: string, { x, y }: Point): void {
    this.heldId = id;
    this.springs.set(id, { x, y, dx: 0, dy: 0 });
    this.draw();
  }

  startSpringBack(): void {
    this.heldId = '';
    this.goOn();
  }

  private goOn(): void {
    // Zero means that no frame is pending, so repeated calls never run two loops at once.
    if (this.frame === 0) this.frame = requestAnimationFrame(() => this.step());
  }

  private step(): void {
    this.frame = 0;
    for (const [id, spring] of this.springs) {
      if (id === this.heldId) continue;
      // Both offset and speed must be small, or a spring would stop while swinging through its
      // place.
      if (Math.max(...[spring.x, spring.y, spring.dx, spring.dy].map(Math.abs)) <= 0.3) {
        this.springs.delete(id);
        continue;
      }
      // Released at x = 100, a topic gets dx = (0 - 12) * 0.78 = -9.36 and moves to 90.64.
      spring.dx = (spring.dx - spring.x * 0.12) * 0.78;
      spring.dy = (spring.dy - spring.y * 0.12) * 0.78;
      spring.x += spring.dx;
      spring.y += spring.dy;
    }
    this.draw();
    // A held topic stays in the map but needs no frames of its own.
    if (this.springs.size > (this.heldId ? 1 : 0)) this.goOn();
  }
}
