import { decoded } from './decoded.ts';

/** Reads the hash of an editor's address, which is made of names and values: "#/page/first/mode/play". */
export const readHash = (hash: string): Record<string, string> =>
  Object.fromEntries(Array.from(hash.matchAll(/\/([^/]+)\/([^/]*)/g), ([, name = '', value = '']) => [name, decoded(value)]));

/** Writes such a hash, without the parts that have no value. Empty when none has. */
export function writeHash(parts: Readonly<Record<string, string | null | undefined>>): string {
  const path = Object.entries(parts).map(([name, value]) => (value ? `/${name}/${encodeURIComponent(value)}` : ''));
  return path.join('') && `#${path.join('')}`;
}
