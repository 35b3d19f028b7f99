/*
 * Lists the pages and databases of Notion workspaces, each of which has its own token. `list`
 * collects the search results of one workspace, answer by answer, and `treeOf` then arranges them
 * by their parents. `check` and `refresh` go through the configured tokens instead. All requests
 * pass through `askNotion`, and `notionTitle` names items both in the tree and on refresh.
 */
import type { DatabaseObjectResponse, DataSourceObjectResponse, PageObjectResponse, SearchResponse } from '@notionhq/client';
import { z } from 'zod';
import type { OutsideItem } from '#contract/records/OutsideItem.ts';
import { Refusal } from '../../Refusal.ts';
import { askTool, mapGently, type OutsideToolAdapter, outsideItem } from './OutsideToolAdapter.ts';
import { outsideId, tokenShape } from './shapes.ts';

/**
 * In the API version that `askNotion` sets, a search finds data sources and not the databases that
 * hold them.
 */
type Found = PageObjectResponse | DataSourceObjectResponse;

const configuration = z
  .array(z.object({ token: tokenShape, name: z.string().max(200) }))
  .min(1)
  .max(50);
const options = z.object({ id: outsideId, type: z.enum(['page', 'database']), name: z.string() });
/** The most answers that are read, of a hundred items each. */
const mostAnswers = 50;

/** The source of a listing is the token of one configured workspace; its pages and databases form a tree. */
export const notionTool: OutsideToolAdapter<z.output<typeof configuration>, z.output<typeof options>> = {
  configuration,
  options,
  withTokens: (given, exchange) => given.map(({ token, name }) => ({ token: exchange(token), name })),

  async check(workspaces) {
    // The user's own name for the workspace goes in front of the message, to tell which of the
    // tokens failed.
    await mapGently(workspaces, ({ token, name }) =>
      askNotion(token, 'users/me').catch(({ message }) => Promise.reject(new Refusal(`${name}: ${message}`))),
    );
    return workspaces;
  },

  async list(workspaces, source) {
    // Without this, any text that a caller sends as the source would go to Notion as a token.
    if (!workspaces.some(({ token }) => token === source)) throw new Refusal('This workspace is not configured.');
    const found: Found[] = [];
    let cursor: string | undefined;
    // The first request has no cursor, so it needs a condition of its own. At most 50 answers of
    // 100 results are read, thus 5000; a cursor that is left after them marks the listing as cut.
    for (let answers = 0; answers === 0 || (cursor && answers < mostAnswers); answers++) {
      const { results, next_cursor } = await askNotion<SearchResponse>(source, 'search', { page_size: 100, start_cursor: cursor });
      // Results without a parent are partial objects, which `treeOf` could not place.
      found.push(...results.filter((each): each is Found => 'parent' in each && !each.in_trash));
      cursor = next_cursor ?? undefined;
    }
    return { items: treeOf(found), isCut: Boolean(cursor) };
  },

  // An item does not say from which of the workspaces it came.
  async refresh(workspaces, kept) {
    for (const { token } of workspaces) {
      // The type and an s make the path: `pages/` or `databases/` and the id. A workspace that
      // does not know the item fails, and the next token is tried; undefined therefore also
      // results when no request got through.
      const found = await askNotion<PageObjectResponse | DatabaseObjectResponse>(token, `${kept.type}s/${kept.id}`).catch(() => undefined);
      if (found) return { ...kept, name: notionTitle(found) };
    }
    return undefined;
  },
};

/**
 * With a body the request is a POST, as the search needs; without one it is a GET.
 */
export function askNotion<Answer>(token: string, path: string, body?: object): Promise<Answer> {
  const headers = { Authorization: `Bearer ${token}`, 'Notion-Version': '2025-09-03' };
  return askTool('Notion', `${process.env.QZ_NOTION_API ?? 'https://api.notion.com'}/v1/${path}`, headers, body);
}

/** A search finds the data sources of a database, but it is the database that opens. What lies in something unseen stands at the top. */
function treeOf(found: Found[]): OutsideItem[] {
  // All nodes are made before any is placed, because a child can be found before its parent.
  const nodes = new Map<string, { item: OutsideItem & { children: OutsideItem[] }; parentId: string }>();
  for (const each of found) {
    const isPage = each.object === 'page';
    const id = isPage ? each.id : each.parent.database_id;
    // The direct parent of a data source is its own database, so the place of that database in the
    // tree comes from `database_parent`.
    const parent = isPage ? each.parent : each.database_parent;
    // A page in a data source names the database too and goes below it. Other parents, such as the
    // workspace or a block, give an empty id.
    const parentId = 'page_id' in parent ? parent.page_id : 'database_id' in parent ? parent.database_id : '';
    const item = { ...outsideItem(id, { id, type: isPage ? 'page' : 'database', name: notionTitle(each) }), children: [] };
    // A database with several data sources becomes one item, named after the first that was found.
    if (!nodes.has(id)) nodes.set(id, { item, parentId });
  }
  const top: OutsideItem[] = [];
  for (const { item, parentId } of nodes.values()) (nodes.get(parentId)?.item.children ?? top).push(item);
  return top;
}

export function notionTitle(found: Found | DatabaseObjectResponse): string {
  // The title property of a page can have any name, so it is found by its type. Its text comes in
  // pieces, one for each change of style.
  const parts =
    found.object === 'page' ? Object.values(found.properties).flatMap((each) => (each.type === 'title' ? each.title : [])) : found.title;
  return parts.map(({ plain_text }) => plain_text).join('') || 'Untitled';
}
