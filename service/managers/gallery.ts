/*
 * Answers the template list of the home view page by page, and keeps the whole result of a search
 * per user and session. A request from the start searches anew and replaces what the session held;
 * later pages are cut from that same result, so they neither repeat nor skip a template when the
 * store changes in between.
 */
import { type DashTemplateRecord, type GalleryQuery, QZ_DashboardTemplateManager } from '#contract/managers/QZ_DashboardTemplateManager.ts';
import { boardMode } from '#contract/store.ts';
import type { Caller } from '../base/Caller.ts';
import { answer, type Manager, signedIn } from '../base/manager.ts';
import { Store } from './packs/Store.ts';

const mostSessions = 200;
const mostTemplates = 3000;

/** What each session lists, by user and session id; the oldest first. */
class Sessions extends Map<string, DashTemplateRecord[]> {
  /**
   * Map's own constructor would read its argument as entries, so the service is not passed on.
   */
  constructor(_service: unknown) {
    super();
  }
}

/** The templates on the home view. */
export default {
  calls: {
    QZ_DashboardTemplateManager: answer(QZ_DashboardTemplateManager, {
      listTemplates: signedIn((caller, { sessionId, query, start, count }) => {
        const sessions = caller.service.use(Sessions);
        const key = keyOf(caller, sessionId);
        // A later page of a session that was dropped searches again.
        const templates = (start > 0 && sessions.get(key)) || find(caller, query);
        sessions.set(key, templates);
        // With 201 keys the slice holds just the first; with 200 or fewer it is empty.
        for (const old of [...sessions.keys()].slice(0, -mostSessions)) sessions.delete(old);
        return templates.slice(start, start + count);
      }),
      clearSession: signedIn((caller, { sessionId }) => void caller.service.use(Sessions).delete(keyOf(caller, sessionId))),
    }),
  },
} satisfies Manager;

const keyOf = ({ user }: Caller, sessionId: string) => `${sessionId} ${user.username}`;

/** Wireframes and boards take turns. */
function find({ service, user }: Caller, { tag, category, searchText }: GalleryQuery): DashTemplateRecord[] {
  // Each order is listed separately, and sorting by index merges them: popular 0, board 0, popular
  // 1, and so on, as the sort is stable.
  const orders = { all: ['popular', boardMode], wireframe: ['popular'], board: [boardMode] }[tag];
  const listing = { category, searchText, approved: true, start: 0, count: mostTemplates, itemType: 'template' };
  return orders
    .flatMap((order) => [
      ...service
        .use(Store)
        .list(user, { ...listing, order })
        .entries(),
    ])
    .sort(([one], [other]) => one - other)
    .map(([, { id, name, description, thumbnailURL, imageURL, modeType, type }]) => {
      return { id, name, description, thumbnailURL, imageURL, appType: modeType, catType: type };
    });
}
