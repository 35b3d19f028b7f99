/*
 * Lists and refreshes screens and styleguides of Zeplin. `list` reads the organizations as
 * possible sources, then either the styleguides or the projects with their screens, and `askAll`
 * gathers each of these lists page by page. `pictured` brings the different picture fields into
 * the one that items use, for listing and refresh alike. A screen keeps the id of its project,
 * since its address needs both.
 */
import { z } from 'zod';
import { askTool, mapGently, type OutsideToolAdapter, outsideItem } from './OutsideToolAdapter.ts';
import { namedShape, outsideId, tokenShape } from './shapes.ts';

/** What is read of a project, screen, styleguide or organization. */
export interface ZeplinRecord {
  id: string;
  name: string;
  thumbnail?: string;
  image?: { original_url?: string; thumbnails?: { medium?: string } };
}

const configuration = z.object({ token: tokenShape });
/**
 * `importedType` tells the two apart. "project" marks a screen, which is why `qzParentId` is
 * required there.
 */
const options = z.union([
  namedShape.extend({ id: outsideId, importedType: z.literal('project'), qzParentId: outsideId }),
  namedShape.extend({ id: outsideId, importedType: z.literal('styleguide') }),
]);
const atOnce = 100;
/**
 * A multiple of `atOnce`, so the limit is reached after exactly 50 full answers.
 */
const longestList = 5000;

/** The source of a listing is a workspace, or none; its type "project" for screens in their projects, or "styleguide". */
export const zeplin: OutsideToolAdapter<z.output<typeof configuration>, z.output<typeof options>> = {
  configuration,
  options,
  withTokens: ({ token }, exchange) => ({ token: exchange(token) }),

  async check({ token }) {
    // Only success matters here; a refused token rejects.
    await ask(token, 'users/me');
    return { token };
  },

  async list({ token }, workspace, type) {
    const organizations = await ask<ZeplinRecord[]>(token, 'organizations');
    const sources = { '': 'All workspaces', personal: 'Personal', ...Object.fromEntries(organizations.map(({ id, name }) => [id, name])) };
    // An empty workspace is left out of the query, which then covers all of them.
    const filter = { status: 'active', ...(workspace && { workspace }) };
    if (type === 'styleguide') {
      const styleguides = await askAll(token, 'styleguides', filter);
      const items = styleguides.map((each) => outsideItem(each.id, { ...pictured(each), importedType: type }));
      return { sources, items, isCut: isFull(items) };
    }
    const items = await mapGently(await askAll(token, 'projects', filter), async ({ id, name }) => {
      const screens = await askAll(token, `projects/${encodeURIComponent(id)}/screens`);
      return {
        id,
        name,
        children: screens.map((each) => outsideItem(each.id, { ...pictured(each), importedType: 'project', qzParentId: id })),
      };
    });
    // Cut projects and cut screens within one project both count.
    return { sources, items, isCut: isFull(items) || items.some(({ children }) => isFull(children)) };
  },

  async refresh({ token }, kept) {
    const path = kept.importedType === 'project' ? `projects/${kept.qzParentId}/screens/${kept.id}` : `styleguides/${kept.id}`;
    // The order matters: `importedType` and `qzParentId` survive from the kept options, while name
    // and picture are new. A record without a picture clears the old one. A missing item rejects
    // here instead of giving undefined.
    return { ...kept, ...pictured(await ask(token, path)) };
  },
};

const ask = <Answer>(token: string, path: string) =>
  askTool<Answer>('Zeplin', `${process.env.QZ_ZEPLIN_API ?? 'https://api.zeplin.dev'}/v1/${path}`, { Authorization: `Bearer ${token}` });

async function askAll(token: string, path: string, filter: object = {}): Promise<ZeplinRecord[]> {
  const all: ZeplinRecord[] = [];
  // Goes on while each answer was full. With 301 records it asks at 0, 100, 200 and 300; then the
  // offset is 400 but the length 301, and it ends. Exactly 300 records cost one more request, with
  // an empty answer.
  for (let offset = 0; offset === all.length && offset < longestList; offset += atOnce) {
    const query = new URLSearchParams({ ...filter, limit: String(atOnce), offset: String(offset) });
    all.push(...(await ask<ZeplinRecord[]>(token, `${path}?${query}`)));
  }
  return all;
}

/**
 * A list of exactly 5000 counts as cut too, as nothing tells whether more would follow.
 */
const isFull = (list: unknown[]) => list.length >= longestList;

/**
 * A thumbnail is preferred; the original picture is the last resort. With none of them the field
 * is undefined.
 */
const pictured = (record: ZeplinRecord) => ({
  ...record,
  thumbnail_url: record.thumbnail ?? record.image?.thumbnails?.medium ?? record.image?.original_url,
});
