import { readHash, writeHash } from '#contract/address-hash.ts';

/** Reads one part of the hash of the window's address. */
export const addressPart = (name: string): string | undefined => readHash(location.hash)[name];

/** Writes these parts, takes away those that are null, and keeps all others. It adds no entry to the history. */
export function writeAddress(changes: Readonly<Record<string, string | null>>): void {
  // The automations lie over the page and have the address for themselves.
  if (location.hash.startsWith('#/automations')) return;
  const { page, sidebar, ...others } = { ...readHash(location.hash), ...changes };
  const hash = writeHash({ page, sidebar, ...others });
  if (location.hash !== hash) history.replaceState(history.state, '', hash || location.pathname + location.search);
}
