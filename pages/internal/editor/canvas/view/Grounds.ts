import type { Box } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';

/** The size of a field in page units, and the number of fields to each side; the last one has all that lies beyond. */
const [fieldSize, mostFields] = [500, 100];

interface Ground {
  readonly box: Readonly<Box>;
  /** Whether it changes with the board. */
  readonly isFollowing: boolean;
  readonly level: number;
}

/** What other things lie on. It is kept in fields of the page, as to look through all of it for each thing would take the square of the time. */
export class Grounds {
  private readonly fields = new Map<number, Ground[]>();
  private count = 0;

  /** Adds one above those before. */
  add(box: Readonly<Box>, isFollowing: boolean): void {
    const ground = { box, isFollowing, level: this.count++ };
    for (const field of fieldsOf(box)) {
      const known = this.fields.get(field);
      if (known) known.push(ground);
      else this.fields.set(field, [ground]);
    }
  }

  /** The uppermost one on which a box lies. */
  beneath(box: Readonly<Box>, lies: (ground: Readonly<Box>, box: Readonly<Box>) => boolean): Ground | undefined {
    const isBeneath = (ground: Ground) => lies(ground.box, box);
    let top: Ground | undefined;
    for (const field of fieldsOf(box)) {
      const ground = this.fields.get(field)?.findLast(isBeneath);
      if (ground && !(top && top.level > ground.level)) top = ground;
    }
    return top;
  }
}

/** Each thing of a board is asked for them, again and again: more lists than this one would soon fill the memory. */
function fieldsOf({ x, y, width, height }: Readonly<Box>): readonly number[] {
  const [left, right, bottom] = [fieldAt(x), fieldAt(x + width), fieldAt(y + height)];
  const fields: number[] = [];
  for (let row = fieldAt(y); row <= bottom; row++)
    for (let column = left; column <= right; column++) fields.push(row * (2 * mostFields + 1) + column);
  return fields;
}

const fieldAt = (place: number): number => clamp(Math.floor(place / fieldSize), -mostFields, mostFields);
