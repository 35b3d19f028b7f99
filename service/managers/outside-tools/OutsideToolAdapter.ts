import type { z } from 'zod';
import { cutText } from '#contract/cut-text.ts';
import type { OutsideItem, OutsideListing } from '#contract/records/OutsideItem.ts';
import { longestOptions, longestTitle } from '#contract/records/ProjectRecord.ts';
import { Refusal } from '../../Refusal.ts';

/** What an imported item keeps of the tool's record. */
export type ItemOptions = { name: string; thumbnail_url?: string } & Record<string, unknown>;

/** One outside tool, with the form of its configuration and of its items' options. */
export interface OutsideToolAdapter<Configuration = unknown, Kept extends ItemOptions = ItemOptions> {
  configuration: z.ZodType<Configuration>;
  options: z.ZodType<Kept>;
  /** The configuration with each of its tokens exchanged. */
  withTokens(configuration: Configuration, exchange: (token: string) => string): Configuration;
  /** Rejects unless the tool accepts it, and answers it with what the tool adds. */
  check(configuration: Configuration): Promise<Configuration>;
  list(configuration: Configuration, source: string, type: string): Promise<Omit<OutsideListing, 'isTokenValid'>>;
  /** Undefined for an item that is gone. */
  refresh(configuration: Configuration, options: Kept): Promise<Kept | undefined>;
}

export class TokenRefused extends Refusal {}

/** The refusal when an outside tool did not answer. It may have done what it was asked. */
export class ToolUnreachable extends Refusal {}

export const outsideItem = (id: string, options: ItemOptions): OutsideItem => ({
  id,
  name: options.name,
  picture: options.thumbnail_url,
  options: JSON.stringify(shortened(options)),
});

/** What Quazel itself reads of a record. */
const needed = new Set(['name', 'id', 'key', 'type', 'projectId', 'importedType', 'qzParentId', 'thumbnail_url']);

/** A record as an item keeps it: a long one without its longest fields. Those are left out whole, so that nobody takes a part for all. */
export function shortened(record: ItemOptions): ItemOptions {
  if (JSON.stringify(record).length <= longestOptions) return record;
  const name = titleOf(record);
  const fields = Object.entries({ ...record, name }).map((field) => ({ field, size: JSON.stringify(field).length }));
  fields.sort((one, other) => Number(needed.has(other.field[0])) - Number(needed.has(one.field[0])) || one.size - other.size);
  const kept: [string, unknown][] = [];
  let room = longestOptions;
  for (const { field, size } of fields) {
    if (size > room) continue;
    kept.push(field);
    room -= size;
  }
  return { ...Object.fromEntries(kept), name };
}

/** The title of the item; one that is too long ends in dots. */
export function titleOf({ name }: ItemOptions): string {
  const title = name.trim() || 'Untitled';
  return title.length > longestTitle ? `${cutText(title, longestTitle - 1)}…` : title;
}

/** The tool no longer has what it was asked for. */
export class ThingGone extends Refusal {}

/** Asks a tool's API; with a `body` it posts. Whatever goes wrong is a `Refusal`, which never holds the token. */
export async function askTool<Answer>(tool: string, address: string, headers: Record<string, string>, body?: object): Promise<Answer> {
  const posted = body && { method: 'POST', body: JSON.stringify(body) };
  const response = await fetch(address, {
    ...posted,
    headers: { ...headers, ...(body && { 'Content-Type': 'application/json' }) },
    // A token goes to the one address that is set for it.
    redirect: 'error',
    signal: AbortSignal.timeout(30_000),
  }).catch(() => undefined);
  if (!response) throw new ToolUnreachable(`${tool} cannot be reached.`);
  const answer = await response.json().catch(() => undefined);
  const { status } = response;
  if (status === 401 || (status === 403 && /token/i.test(JSON.stringify(answer ?? ''))))
    throw new TokenRefused(`${tool} does not accept this token.`);
  if (status === 403 || status === 404)
    throw new (status === 404 ? ThingGone : Refusal)(`${tool} does not know this, or the token may not read it.`);
  if (status === 429) throw new Refusal(`${tool} has been asked too often. Try again in a minute.`);
  // The tool may have done the work before it failed or was cut off.
  if (status >= 500 || (response.ok && !answer)) throw new ToolUnreachable(`${tool} answers with status ${status}.`);
  if (!response.ok) throw new Refusal(`${tool} answers with status ${status}.`);
  return answer as Answer;
}

/** A few at a time: the tools limit how fast they are asked. */
export async function mapGently<Item, Result>(items: Item[], work: (item: Item) => Promise<Result>): Promise<Result[]> {
  const results: Result[] = [];
  for (let start = 0; start < items.length; start += 4) results.push(...(await Promise.all(items.slice(start, start + 4).map(work))));
  return results;
}
