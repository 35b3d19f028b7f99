import { decoded } from '#contract/decoded.ts';

/** Reads one part of the window's address hash, which is made of names and values: "#/page/first/mode/play". */
export function addressPart(name: string): string | undefined {
  const value = readParts().get(name);
  return value && decoded(value);
}

/** Writes these parts, takes away those that are null, and keeps all others. It adds no entry to the history. */
export function writeAddress(changes: Readonly<Record<string, string | null>>): void {
  // The automations lie over the page and have the address for themselves.
  if (location.hash.startsWith('#/automations')) return;
  const parts = readParts();
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) parts.delete(name);
    else parts.set(name, encodeURIComponent(value));
  }
  const names = new Set(['page', 'sidebar', ...parts.keys()].filter((name) => parts.has(name)));
  const hash = [...names].map((name) => `/${name}/${parts.get(name)}`).join('');
  if (location.hash !== (hash && `#${hash}`))
    history.replaceState(history.state, '', hash ? `#${hash}` : location.pathname + location.search);
}

function readParts(): Map<string, string> {
  return new Map(Array.from(location.hash.matchAll(/\/([^/]+)\/([^/]*)/g), ([, name = '', value = '']) => [name, value]));
}
