/*
 * Merges the keys of two stores into one list and sends the ending of a key back to the store that
 * it came from. The kind that listKeys puts on an entry is what endKey chooses by.
 */
import { type AccountKey, QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import { LocalAgents } from '../../automations/LocalAgents.ts';
import { answer, type Manager, signedIn } from '../../base/manager.ts';
import { Pushes } from '../push/Pushes.ts';

/** What users see of the keys to their account that no sign-in has, and end one by one. */
export default {
  calls: {
    QZ_AccountManager: answer(QZ_AccountManager, {
      listKeys: signedIn(({ service, user }): AccountKey[] => [
        ...service
          .use(LocalAgents)
          .list(user.username)
          .map(({ id, createDate: date }) => ({ kind: 'agent' as const, id, date })),
        ...service
          .use(Pushes)
          .list(user.username)
          .map(({ id, lastUse: date }) => ({ kind: 'notifications' as const, id, date })),
      ]),
      endKey: signedIn(({ service, user }, { kind, key }) => {
        // Anything but 'agent' ends up at Pushes, so a third kind needs a branch here.
        const keys = kind === 'agent' ? service.use(LocalAgents) : service.use(Pushes);
        keys.disconnect(user.username, key);
      }),
    }),
  },
} satisfies Manager;
