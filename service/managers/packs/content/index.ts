import type { Pieces } from './pieces.ts';

interface Entry {
  /** Stays for good: its picture has this name, and projects may name a pack by it. */
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** The categories, with commas between them. */
  readonly type: string;
  readonly isBoard?: boolean;
  readonly isFeatured?: boolean;
}

export interface StartingTemplate extends Entry {
  pieces(): Pieces;
}

export interface StartingPack extends Entry {
  /** The components by their names, in the categories of the pack. */
  groups(): Record<string, Record<string, Pieces>>;
}

export const startingTemplates = Object.values(
  import.meta.glob<StartingTemplate[]>('./templates/*.ts', { eager: true, import: 'default' }),
).flat();

export const startingPacks = Object.values(import.meta.glob<StartingPack>('./packs/*.ts', { eager: true, import: 'default' }));

const pictures = import.meta.glob<string>('./pictures/*.webp', { query: '?inline', import: 'default' });

export async function readStartingPicture(id: string): Promise<Buffer | undefined> {
  const address = await pictures[`./pictures/${id}.webp`]?.();
  return address === undefined ? undefined : Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
}
