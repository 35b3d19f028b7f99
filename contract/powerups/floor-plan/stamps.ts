import type { PlanItem } from './document.ts';
import { OPENINGS } from './library.ts';

/** An entry of the stamp library. Its size is in grid units: of a door or window, its length along the wall and the depth of its swing. */
export interface Stamp {
  readonly key: string;
  readonly label: string;
  /** More words by which it is found. */
  readonly aliases?: readonly string[];
  /** The category that it stands in. */
  readonly cat: string;
  readonly w: number;
  readonly h: number;
  /** Made larger, it has the same form: a round table stays round. */
  readonly keepsRatio?: boolean;
  /** The path of the artwork, below the address of the library. */
  readonly file: string;
}

interface Stamped {
  readonly assets?: Readonly<Record<string, Stamp>>;
}

/** The entries of the library that are known here. Doors and windows always are. */
const library = new Map(OPENINGS.map((stamp) => [stamp.key, stamp]));

/** Makes entries known, for plans that have none of their own for a key. */
export function registerStamps(stamps: readonly Stamp[]): void {
  for (const stamp of stamps) if (!library.has(stamp.key)) library.set(stamp.key, stamp);
}

/** The plan's own entry comes first: it was drawn with that. */
export const stampOf = ({ assets }: Stamped, key: string): Stamp | undefined =>
  assets && Object.hasOwn(assets, key) ? assets[key] : library.get(key);

/** Doors and windows stand in walls. */
export const isOpening = (key: string): boolean => /^(?:door|window)-/.test(key);
/** Whether the middle of the opening lies on the line of the wall; others lie on one side of it. */
export const isCentred = (key: string): boolean => key.startsWith('window-') || key === 'door-sliding';
/** A door that can hang at either end. */
export const isHinged = (key: string): boolean => key === 'door-single' || key === 'door-double';

/** How deep it is follows from its width. The leaf of a door is as long as its opening is wide. */
export const keepsRatio = (plan: Stamped, key: string): boolean => isHinged(key) || stampOf(plan, key)?.keepsRatio === true;

/** The size of a stamp without an entry. */
const unknownSize = { w: 2, h: 2 };

/** The size of an item: its own, or else that of its stamp. */
export function itemSize(plan: Stamped, { asset, w, h }: Pick<PlanItem, 'asset' | 'w' | 'h'>): { readonly w: number; readonly h: number } {
  const stamp = stampOf(plan, asset) ?? unknownSize;
  const width = w ?? stamp.w;
  return { w: width, h: keepsRatio(plan, asset) ? (stamp.h * width) / stamp.w : (h ?? stamp.h) };
}
