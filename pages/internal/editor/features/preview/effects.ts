import type { Point } from '#common/utils/geometry.ts';
import { clamp } from '#contract/clamp.ts';
import type { Effect } from '../../model/interactions.ts';

const sides = { left: [-1, 0], right: [1, 0], top: [0, -1], bottom: [0, 1] };

/** Plays the entrances or the exits among the effects on an element. A zoom goes about a point that lies `toMiddle` from the element's middle. */
export function playEffects(element: HTMLElement, effects: readonly Effect[], isEntrance: boolean, toMiddle: Point): Animation[] {
  const played = effects.filter(({ type }) => String(type).endsWith(isEntrance ? 'in' : 'out'));
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  return played.flatMap((effect) => {
    const timing = {
      delay: milliseconds(effect.delay),
      duration: isCalm ? 0 : milliseconds(effect.duration),
      fill: isEntrance ? 'backwards' : 'forwards',
      direction: isEntrance ? 'reverse' : 'normal',
      easing: 'ease-in-out',
    } as const;
    // What enters late is not seen until then, wherever it starts from.
    const waiting = isEntrance && timing.delay > 0 ? [element.animate({ visibility: ['hidden', 'hidden'] }, timing.delay)] : [];
    return [...waiting, element.animate(exitOf(effect, toMiddle), timing)];
  });
}

/** An entrance is the same, backwards. */
function exitOf({ type, direction = 'left', initialPos, scale }: Effect, toMiddle: Point): PropertyIndexedKeyframes {
  if (type.startsWith('slide')) {
    const [x = 0, y = 0] = Object.hasOwn(sides, direction) ? sides[direction] : sides.left;
    const distance = Number(initialPos) || 0;
    return { translate: ['0 0', `${x * distance}px ${y * distance}px`], composite: 'add' };
  }
  if (!type.startsWith('zoom')) return { opacity: [1, 0] };
  const factor = (Number(scale) || 0) / 100;
  const shift = `${toMiddle.x * (1 - factor)}px ${toMiddle.y * (1 - factor)}px`;
  return { scale: ['1', String(factor)], translate: ['0 0', shift], composite: 'add' };
}

const milliseconds = (stored: unknown) => clamp(Number(stored) || 0, 0, 600_000);
