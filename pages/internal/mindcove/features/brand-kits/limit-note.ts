import { brandParts } from '#contract/brand-kits.ts';
import type { OutputType } from '#contract/skills.ts';

/** What of a kit is used for such things, where that is not all. Nothing where nothing is known of them. */
export function limitNote(keys: readonly string[], types: Readonly<Record<string, OutputType>>): string | null {
  const known = keys.flatMap((key) => types[key] ?? []);
  const used = brandParts.filter((part) => known.some(({ brandUse }) => brandUse.includes(part)));
  const [first] = known;
  if (!first || used.length === brandParts.length) return null;
  if (used.length === 0) return `${first.label} uses this kit's voice and rules only.`;
  return `${first.label} uses this kit's ${used.join(', ')}, voice and rules.`;
}
