import type { Box } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';

/** The width of a strip in page units, and the number of strips to each side; the last one has all that lies beyond. */
const [stripWidth, mostStrips] = [500, 500];

interface Ground {
  readonly box: Readonly<Box>;
  /** Whether it changes with the board. */
  readonly isFollowing: boolean;
  readonly level: number;
}

/** What other things lie on. It is kept in strips of the page, as to look through all of it for each thing would take the square of the time. */
export class Grounds {
  private readonly strips = new Map<number, Ground[]>();
  private count = 0;

  /** Adds one above those before. */
  add(box: Readonly<Box>, isFollowing: boolean): void {
    const ground = { box, isFollowing, level: this.count++ };
    for (const strip of stripsOf(box)) {
      const known = this.strips.get(strip);
      if (known) known.push(ground);
      else this.strips.set(strip, [ground]);
    }
  }

  /** The uppermost one on which a box lies. */
  beneath(box: Readonly<Box>, lies: (ground: Readonly<Box>, box: Readonly<Box>) => boolean): Ground | undefined {
    const found = stripsOf(box).flatMap((strip) => this.strips.get(strip)?.findLast((ground) => lies(ground.box, box)) ?? []);
    return found.reduce<Ground | undefined>((top, ground) => (top && top.level > ground.level ? top : ground), undefined);
  }
}

function stripsOf({ x, width }: Readonly<Box>): readonly number[] {
  const [from = 0, to = 0] = [x, x + width].map((place) => clamp(Math.floor(place / stripWidth), -mostStrips, mostStrips));
  return Array.from({ length: to - from + 1 }, (_, index) => from + index);
}
