import { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import { QZ_DerezManager } from '#contract/managers/QZ_DerezManager.ts';
import { answer, anybody, type Manager, signedIn } from '../../base/manager.ts';
import { identityTables, ProviderSignIns } from './ProviderSignIns.ts';
import { scimPaths, scimTables } from './scim.ts';
import { Teams, teamTables } from './Teams.ts';

/** Others who vouch for users: public providers, and a team's own. */
export default {
  tables: { ...identityTables, ...teamTables, ...scimTables },
  calls: {
    QZ_Authentication: answer(QZ_Authentication, {
      listProviders: anybody((service) => service.use(ProviderSignIns).available()),
      beginProviderSignIn: anybody((service, { provider, username }) => service.use(ProviderSignIns).begin(provider, username)),
      checkProviderToken: anybody((service, { ticket, ...tokens }) => service.use(ProviderSignIns).finish(ticket, tokens)),
    }),
    QZ_AccountManager: answer(QZ_AccountManager, {
      getSSOSettings: signedIn(({ service, user }) => service.use(Teams).settingsOf(service.use(Teams).ownedBy(user))),
      saveSSOSettings: signedIn(({ service, user }, { issuer, clientId }) => service.use(Teams).setProvider(user, issuer, clientId)),
      generateSCIMToken: signedIn(({ service, user }) => service.use(Teams).createToken(user)),
    }),
    QZ_DerezManager: answer(QZ_DerezManager, {
      listConnectedApps: signedIn(({ service, user }) => service.use(ProviderSignIns).list(user)),
    }),
  },
  paths: scimPaths,
} satisfies Manager;
