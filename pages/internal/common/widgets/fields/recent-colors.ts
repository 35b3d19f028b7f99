import { readStored, writeStored } from '../../utils/storage.ts';

const key = 'recentColors';
const count = 8;

/** The colours picked last in any window, the newest first. */
export const recentColors = (): readonly string[] => readStored<string[]>(key) ?? [];

export function rememberColor(color: string): void {
  const others = recentColors().filter((other) => other !== color);
  writeStored(key, [color, ...others].slice(0, count));
}
