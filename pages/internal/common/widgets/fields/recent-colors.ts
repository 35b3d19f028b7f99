const key = 'recentColors';
const count = 8;

/** The colours picked last in any window, the newest first. */
export const recentColors = (): readonly string[] => JSON.parse(localStorage.getItem(key) ?? '[]') as string[];

export function rememberColor(color: string): void {
  const others = recentColors().filter((other) => other !== color);
  localStorage.setItem(key, JSON.stringify([color, ...others].slice(0, count)));
}
