import { inNextFrame } from '#common/utils/next-frame.ts';
import type { Enterable } from './Enterable.ts';

/** Below this scale nobody can tell an icon from a dot. */
const afar = 0.2;
/** The size of letters that nobody has changed, in pixels. */
export const usualSize = 14;
/** How many power-ups change in one frame: each is laid out anew. */
const atATime = 10;
const changing = new Set<Enterable>();

const isAfar = (powerUp: Enterable): boolean => !powerUp.isPicture && powerUp.editor.SCALE < afar;

/** Whether nobody can read its words either, which may be far larger than usual. */
export const isIllegible = (powerUp: Enterable): boolean => isAfar(powerUp) && powerUp.editor.SCALE * powerUp.letterSize < afar * usualSize;

/** Marks with `is-afar` what shows so small that dots may stand for its icons: of these a board of Kanbans has thousands. */
export function followDistance(powerUp: Enterable): void {
  changing.delete(powerUp);
  powerUp.ground.classList.toggle('is-afar', isAfar(powerUp));
}

/** The same after a zoom, which would else have all of them laid out at once. */
export function followDistanceSoon(powerUp: Enterable): void {
  if (powerUp.ground.classList.contains('is-afar') === isAfar(powerUp)) return;
  changing.add(powerUp);
  inNextFrame(changeSome);
}

function changeSome(): void {
  for (const powerUp of [...changing].slice(0, atATime)) followDistance(powerUp);
  if (changing.size > 0) inNextFrame(changeSome);
}
