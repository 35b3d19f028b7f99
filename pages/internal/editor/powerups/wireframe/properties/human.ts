/** Keys whose names are not made of them. */
const propLabels: Readonly<Record<string, string>> = { src: 'Picture', pad: 'Padding', minH: 'Least height' };

/** "textSize" as "Text size", and "x" as "X". */
export function human(key: string, isName = false): string {
  if (Object.hasOwn(propLabels, key)) return propLabels[key] as string;
  if (key.length <= 2 && !isName) return key.toUpperCase();
  const words = key
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/[-_]/g, ' ')
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
