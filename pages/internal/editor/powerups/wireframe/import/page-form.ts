import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import type { WireframePage } from '#contract/powerups/wireframe.ts';

/** A screen with widgets, as text or read; nothing for anything else. */
export function readPageForm(result: unknown): WireframePage | undefined {
  const read = typeof result === 'string' ? parsedJSON(result) : result;
  return isRecord(read) && Array.isArray(read.nodes) && read.nodes.length > 0 ? (read as unknown as WireframePage) : undefined;
}
