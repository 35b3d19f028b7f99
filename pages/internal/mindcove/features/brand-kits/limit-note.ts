import { brandParts } from '#contract/brand-kits.ts';
import type { OutputType } from '#contract/skills.ts';

/** The note that says which parts of a kit are used for such content; null where all are, or nothing is known. */
export function limitNote(keys: readonly string[], types: Readonly<Record<string, OutputType>>): string | null {
  const known = keys.flatMap((key) => types[key] ?? []);
  const used = brandParts.filter((part) => known.some(({ brandUse }) => brandUse.includes(part)));
  const [first] = known;
  if (!first || used.length === brandParts.length) return null;
  if (used.length === 0) return `${first.label} uses this kit's voice and rules only.`;
  return `${first.label} uses this kit's ${used.join(', ')}, voice and rules.`;
}
