import { readMergedJSON } from '#editor/model/sharing/merge.ts';

/** Something that was made from a prompt box. */
export interface PromptGeneration {
  readonly id: string;
  readonly prompt: string;
  /** The user name of whoever has asked. */
  readonly userId: string;
  /** In milliseconds since the epoch. */
  readonly timestamp: number;
  readonly outputType: string;
  /** The component that came of it. */
  readonly generatedEid: string;
}

export function readHistory(text: string): readonly PromptGeneration[] {
  const list = readMergedJSON(text);
  return Array.isArray(list) ? list.filter((each) => typeof each?.id === 'string') : [];
}

/** A new id for something generated, unique even if two people ask in the same millisecond. */
export const newGenerationId = (timestamp: number): string => `gen_${timestamp}_${crypto.randomUUID().slice(0, 8)}`;

export function getTimeAgo(time: number, now = Date.now()): string {
  const minutes = Math.floor((now - time) / 60_000);
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes} min ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}
