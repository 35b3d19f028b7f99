import { readStored, writeStored } from '#common/utils/storage.ts';
import type { LibraryItem } from '../../components/library/LibraryProvider.ts';

/** Something that this user has put into frames. */
export interface UsageRecord {
  readonly id: string;
  readonly payload: unknown;
  readonly label: string;
  /** The address of its picture. */
  readonly thumb: string;
  /** How often, and when last. */
  readonly n: number;
  readonly t: number;
}

const USAGE_KEPT = 24;

export const usageKey = (provider: string): string => `qzFramePaletteUsage_${provider}`;

/** Equal payloads have one, in whatever order their fields were written. */
export const itemId = (payload: unknown): string =>
  JSON.stringify(payload, (_key, value) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
      : value,
  );

/** The most used first, and of those alike the last used. */
export const usedItems = (provider: string): readonly UsageRecord[] => {
  const records = readStored<UsageRecord[]>(usageKey(provider));
  return Array.isArray(records) ? records : [];
};

export function recordUse(provider: string, { payload, label, thumb }: Partial<LibraryItem>, now = Date.now()): void {
  if (!payload) return;
  const id = itemId(payload);
  const all = usedItems(provider);
  const before = all.find((record) => record.id === id);
  const record: UsageRecord = {
    id,
    payload,
    label: label || before?.label || '',
    thumb: thumb ? addressOf(thumb) : (before?.thumb ?? ''),
    n: (before?.n ?? 0) + 1,
    t: now,
  };
  const sorted = [...all.filter((each) => each !== before), record].sort((one, other) => other.n - one.n || other.t - one.t);
  writeStored(usageKey(provider), sorted.slice(0, USAGE_KEPT));
}

interface UsedOptions {
  /** Leaves out what is not used. */
  readonly isAlone?: boolean;
  /** Items as they look now. */
  readonly drawn?: readonly LibraryItem[];
}

/** Puts the items that are used often first, as the provider draws them now if it has them. */
export function withUsed(
  provider: string,
  common: readonly LibraryItem[],
  { isAlone, drawn = [] }: UsedOptions = {},
): readonly LibraryItem[] {
  const byId = (items: readonly LibraryItem[]) => new Map(items.map((item) => [itemId(item.payload), item]));
  const [own, known] = [byId(common), byId([...drawn, ...common])];
  const used = usedItems(provider).map((record): [string, LibraryItem] => [record.id, known.get(record.id) ?? record]);
  return [...new Map([...used, ...(isAlone ? [] : own)]).values()].map((item) => ungrouped(item));
}

/** The item without its group. It stays a getter for the picture, which is only drawn when it is needed. */
const ungrouped = (item: LibraryItem): LibraryItem => Object.create(item, { group: { value: '', enumerable: true } });

/** What is kept is never read as markup. */
const addressOf = (thumb: string) => (thumb.startsWith('<') ? `data:image/svg+xml;charset=utf-8,${encodeURIComponent(thumb)}` : thumb);
