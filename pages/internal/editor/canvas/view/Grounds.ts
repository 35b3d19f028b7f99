import type { Box } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';

/** The size of the smallest fields in page units, and the number of fields to each side; the last one has all that lies beyond. */
const [leastSize, mostFields] = [128, 2000];

interface Ground {
  readonly box: Readonly<Box>;
  /** Whether it changes with the board. */
  readonly isFollowing: boolean;
  readonly level: number;
}

/**
 * What other things lie on. Each is kept in a few fields of the page that are about as large as it is: to look through all of it for each thing
 * would take the square of the time.
 */
export class Grounds {
  private readonly fields = new Map<number, Ground[]>();
  private readonly sizes = new Set<number>();
  private count = 0;

  /** Adds one above those before. */
  add(box: Readonly<Box>, isFollowing: boolean): void {
    const ground = { box, isFollowing, level: this.count++ };
    const size = Math.max(0, Math.ceil(Math.log2(Math.max(box.width, box.height) / leastSize)));
    this.sizes.add(size);
    eachField(box, size, (field) => {
      const known = this.fields.get(field);
      if (known) known.push(ground);
      else this.fields.set(field, [ground]);
    });
  }

  /** The uppermost one on which a box lies. */
  beneath(box: Readonly<Box>, lies: (ground: Readonly<Box>, box: Readonly<Box>) => boolean): Ground | undefined {
    const isBeneath = (ground: Ground) => lies(ground.box, box);
    let top: Ground | undefined;
    for (const size of this.sizes) {
      eachField(box, size, (field) => {
        const ground = this.fields.get(field)?.findLast(isBeneath);
        if (ground && !(top && top.level > ground.level)) top = ground;
      });
    }
    return top;
  }
}

/** Each thing of a board asks for them, again and again: lists of them would soon fill the memory. */
function eachField({ x, y, width, height }: Readonly<Box>, size: number, visit: (field: number) => void): void {
  const length = leastSize * 2 ** size;
  const [left, right, bottom] = [fieldAt(x / length), fieldAt((x + width) / length), fieldAt((y + height) / length)];
  for (let row = fieldAt(y / length); row <= bottom; row++)
    for (let column = left; column <= right; column++) visit((size * fieldsAcross + row) * fieldsAcross + column);
}

const fieldsAcross = 2 * mostFields + 1;
const fieldAt = (place: number): number => clamp(Math.floor(place), -mostFields, mostFields) + mostFields;
