import { randomUUID } from 'node:crypto';
import { QZ_ThirdPartyManager } from '#contract/managers/QZ_ThirdPartyManager.ts';
import { type OutsideTool, outsideIdOf, outsideTools } from '#contract/records/OutsideItem.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { checkShape } from '../../base/rights.ts';
import { Refusal } from '../../Refusal.ts';
import { Configurations, configurationTables } from './Configurations.ts';
import { figma } from './figma.ts';
import { notionTool } from './notion.ts';
import { type ItemOptions, type OutsideToolAdapter, shortened, TokenRefused, titleOf } from './OutsideToolAdapter.ts';
import { zeplin } from './zeplin.ts';

const adapters: Record<OutsideTool, OutsideToolAdapter> = { figma, notion: notionTool, zeplin };

/** Items of a workspace that stand for something in another tool. */
export default {
  tables: configurationTables,
  calls: {
    QZ_ThirdPartyManager: answer(QZ_ThirdPartyManager, {
      getConfigurationData: signedIn(async (caller, { tool, spaceId, options }) => {
        const { adapter, stored, store } = setUpOf(caller, tool, spaceId);
        if (!stored) return JSON.stringify({ status: 'none' });
        const shown = adapter.withTokens(stored.data, store.standIn);
        const isAsked = tool === 'figma' && JSON.parse(options)?.getTeam;
        // Only a refused token counts as invalid. If Figma cannot be reached, or a team is not
        // found, `check` rejects with another error and the answer is still true.
        const isValidToken = isAsked && (await adapter.check(stored.data).then(Boolean, (error) => !(error instanceof TokenRefused)));
        const message = JSON.stringify(isAsked ? { ...Object(shown), isValidToken } : shown);
        return JSON.stringify({ status: 'success', configId: stored.id, message });
      }),

      putConfigurationData: signedIn(async (caller, { configId, tool, spaceId, data }) => {
        const { adapter, store, owner, reveal } = setUpOf(caller, tool, spaceId);
        try {
          const given = checkShape(adapter.configuration, JSON.parse(data));
          store.put(owner, configId, await adapter.check(adapter.withTokens(given, reveal)));
          return JSON.stringify({ status: 'success' });
        } catch (error) {
          // A refusal is an answer that the user can read; other errors, such as JSON that does
          // not parse, go on to the caller.
          if (!(error instanceof Refusal)) throw error;
          return JSON.stringify({ status: 'error', message: error.message });
        }
      }),

      listItems: signedIn(async (caller, { spaceId, tool, source, type }) => {
        const { adapter, stored, reveal } = setUpOf(caller, tool, spaceId);
        if (!stored) throw new Refusal('This tool is not set up here.');
        try {
          return { isTokenValid: true, ...(await adapter.list(stored.data, tool === 'notion' ? reveal(source) : source, type)) };
        } catch (error) {
          // A refused token gives an empty listing with a flag instead of an error.
          if (error instanceof TokenRefused) return { isTokenValid: false, items: [] };
          throw error;
        }
      }),

      importItems: signedIn((caller, { spaceId, tool, items }) => {
        const { service, user } = caller;
        const space = caller.place(spaceId);
        const present = space ? service.projects.listOfSpace(user, space.id) : service.projects.listDefault(user, 0, -1, '');
        // Ids from the tool decide what is already here, not titles, which may have changed since
        // the import.
        const known = new Set(present.filter((item) => toolOf(item) === tool).map(({ options }) => outsideIdOf(tool, options)));
        const make = (json: string) => {
          const options = checkShape(adapters[tool].options, JSON.parse(json));
          // The empty list vanishes in `flatMap`. Since `known` grows along the way, an item that
          // is sent twice is made once: of the ids a, b, a with b already present, one project
          // results.
          if (known.has(outsideIdOf(tool, json))) return [];
          known.add(outsideIdOf(tool, json));
          const item = { id: randomUUID(), title: titleOf(options), projectType: 'thirdpartyapp', drawingType: '', category: tool };
          return keep(caller, service.projects.create(user, item, space), options);
        };
        // One transaction for all, so that an item that fails halfway leaves no partial import.
        return service.database.transaction(() => items.flatMap(make));
      }),

      refreshItem: inProject('Editor', async (caller, project) => {
        const tool = toolOf(project);
        // The configuration that is used below is the caller's own, so only the creator of the
        // item refreshes it. User names are compared without regard to case.
        if (!tool || project.creator.toLowerCase() !== caller.user.username.toLowerCase()) return null;
        const { adapter, stored } = setUpOf(caller, tool, project.spaceId);
        const kept = adapter.options.safeParse(JSON.parse(project.options || '{}')).data;
        // No configuration, unreadable options, a failing tool and an item that is gone all leave
        // `fresh` without a value. The check below then finds no options, and the project stays as
        // it is.
        const fresh = stored && kept && (await adapter.refresh(stored.data, kept).catch(() => undefined));
        const options = adapter.options.safeParse(fresh).data;
        return options ? keep(caller, project, options) : null;
      }),
    }),
  },
} satisfies Manager;

/** What the caller has set up for a tool in a workspace. */
function setUpOf(caller: Caller, tool: OutsideTool, spaceId: string) {
  // Outside of a workspace `spaceid` must be null and not undefined, because the queries of the
  // store bind it.
  const owner = { username: caller.user.username, tool, spaceid: caller.place(spaceId)?.id ?? null };
  const store = caller.service.use(Configurations);
  // A user who has connected Notion for all of Quazel need not set it up in each workspace.
  const stored = store.find(owner) ?? (tool === 'notion' ? store.find({ ...owner, spaceid: null }) : undefined);
  const adapter = adapters[tool];
  const tokens = new Map<string, string>();
  const note = (token: string) => {
    tokens.set(store.standIn(token), token);
    return token;
  };
  if (stored) adapter.withTokens(stored.data, note);
  return { adapter, owner, store, stored, reveal: (given: string) => tokens.get(given) ?? given };
}

/**
 * Title and options come from the same shortened record. The project is read again at the end, so
 * that the answer shows what was written.
 */
function keep(caller: Caller, project: ProjectRecord, record: ItemOptions): ProjectRecord {
  const { database, projects } = caller.service;
  const options = shortened(record);
  database.run('UPDATE projects SET title = ?, options = ? WHERE id = ?', titleOf(options), JSON.stringify(options), project.id);
  projects.setThumbnail(project, options.thumbnail_url ?? '');
  return caller.project(project.id);
}

/**
 * Undefined for an ordinary project, and for a category that is not among the tools.
 */
const toolOf = ({ projectType, category }: ProjectRecord) =>
  outsideTools.find((tool) => projectType === 'thirdpartyapp' && tool === category);
