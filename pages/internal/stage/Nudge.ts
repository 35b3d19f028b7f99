import type { Point } from '#common/utils/geometry.ts';
import type { Command } from '#common/widgets/command.ts';

/** What the arrow keys have taken hold of. */
export interface NudgedThings {
  /** Shows the things this far from where they were. */
  move(way: Point): void;
  /** Lets go of them there, as one undo step. */
  end(): void;
}

/** Moves things by the arrow keys: the first press takes hold of them, and the release lets them go. */
export class Nudge {
  private held: NudgedThings | undefined;
  private way: Point = { x: 0, y: 0 };

  constructor(private readonly takeHold: () => NudgedThings | undefined) {}

  get isUnderWay(): boolean {
    return this.held !== undefined;
  }

  move(x: number, y: number): void {
    this.held ??= this.takeHold();
    if (!this.held) return;
    this.way = { x: this.way.x + x, y: this.way.y + y };
    this.held.move(this.way);
  }

  end(): void {
    const { held } = this;
    this.held = undefined;
    this.way = { x: 0, y: 0 };
    held?.end();
  }
}

/** Where each arrow key leads. */
export const arrowWays: Readonly<Record<string, readonly [right: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** The arrow keys, which move by one unit, and with Shift by ten. */
export const nudgeCommands = <Place>(nudge: (place: Place, x: number, y: number) => void): Command<Place>[] =>
  Object.entries(arrowWays).flatMap(([key, [x, y]]) => [
    { label: 'Move what is selected', keys: [key], run: (place) => nudge(place, x, y) },
    { label: 'Move it ten times as far', keys: [`Shift+${key}`], run: (place) => nudge(place, 10 * x, 10 * y) },
  ]);
