/*
 * Checks on a lamp that operations from a plain object work as methods and getters of a class, and
 * that an override still reaches them through `super`.
 */
import { expect, test } from 'vitest';
import { withOperations } from './with-operations.ts';

class Lamp {
  brightness = 1;
}

const dimming = {
  dim(): void {
    this.brightness /= 2;
  },
  get isDark(): boolean {
    return this.brightness < 0.3;
  },
} satisfies ThisType<Lamp>;

class DimmableLamp extends withOperations(Lamp, dimming) {}

class NightLamp extends DimmableLamp {
  override dim(): void {
    super.dim();
    super.dim();
  }
}

// One halving gives 0.5, not below 0.3; the override halves twice, to 0.25, which is dark.
test.each([
  { Kind: DimmableLamp, brightness: 0.5, isDark: false },
  { Kind: NightLamp, brightness: 0.25, isDark: true },
])('$Kind.name has the operations of its topics, and its own in their place', ({ Kind, brightness, isDark }) => {
  const lamp = new Kind();
  lamp.dim();
  expect({ brightness: lamp.brightness, isDark: lamp.isDark }).toEqual({ brightness, isDark });
});

test('a name defined by two topics is refused', () => {
  expect(() => withOperations(DimmableLamp, { dim() {} })).toThrow('Two topics define the operation "dim"');
});
