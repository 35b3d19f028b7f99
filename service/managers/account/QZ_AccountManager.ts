import { QZ_AccountManager } from '#contract/managers/QZ_AccountManager.ts';
import type { AtelionRecord, DashboardListing } from '#contract/records/AtelionRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, type Manager, signedIn } from '../../base/manager.ts';
import { supportAddress } from '../../Mails.ts';
import { Alerts } from '../../notices/Alerts.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { Trash } from '../../store/Trash.ts';

const recentLength = 12;

export default {
  calls: {
    QZ_AccountManager: answer(QZ_AccountManager, {
      getDashboardListing: signedIn(listDashboard),
      // This service asks no first questions.
      getUserOptions: signedIn(({ user }) => ({ clientid: user.company, onboard: false })),
      contactCustomerSupport: signedIn(({ service, user }, { subject, message, clientVersion }) => {
        service.mails.send({ to: supportAddress, subject, text: `${message}\n\n${user.username}, ${clientVersion}` }, user);
      }),
      listMailFates: signedIn(({ service, user }, { addresses }) => Promise.all(addresses.map((to) => service.mails.fateOf(to, user)))),
      get2FA: signedIn(({ service, user }) => service.accounts.hasTwoFactor(user)),
      update2FA: signedIn(({ service, user }, { isOn }) => service.accounts.askForCode(user, isOn)),
    }),
  },
} satisfies Manager;

function listDashboard({ service, user }: Caller): DashboardListing {
  const counts = service.projects.count(user);
  const count = (isCounted: (group: (typeof counts)[number]) => boolean) =>
    counts.filter(isCounted).reduce((total, group) => total + group.count, 0);
  const countKind = (...kinds: string[]) => count(({ drawingType, isDeleted }) => !isDeleted && kinds.includes(drawingType));

  const total = count(({ isDeleted }) => !isDeleted);
  const [sitemapCount, mindcoveCount] = [countKind('sitemap'), countKind('mindcove')];
  const inDefault = count(({ spaceId, isDeleted }) => !isDeleted && spaceId === null);
  const spaces = service.spaces.list(user).filter(({ isdeleted, clientid }) => !isdeleted || clientid === user.company);
  return {
    // The first project of a new user has a place.
    showDefault: true,
    sitemapCount,
    mindcoveCount,
    wireframeCount: total - sitemapCount - mindcoveCount - countKind('flow', 'designer', 'doc', 'styleguide', 'pairloom', 'glossmark'),
    totalProjectCount: total,
    spaces: [
      ...spaces,
      builtIn(user, {
        id: 'default',
        title: 'Default space',
        projectsCount: inDefault,
        sort: service.spaces.builtInSort(user, 'default') ?? spaces.length,
      }),
      builtIn(user, {
        id: 'trash',
        title: 'Trash',
        sort: service.spaces.builtInSort(user, 'trash') ?? spaces.length + 1,
        projectsCount: service.use(Trash).countProjects(user),
        spaceDeletedCount: spaces.filter(({ isdeleted }) => isdeleted).length,
      }),
    ],
    recentProjects: service.projects.listRecent(user, recentLength),
    logshared: service.use(Alerts).list(user),
  };
}

/** A workspace that every user has without a row in the database. */
const builtIn = (
  user: UserRow,
  given: Pick<AtelionRecord, 'id' | 'title' | 'projectsCount' | 'sort'> & Partial<AtelionRecord>,
): AtelionRecord => ({
  icon: false,
  coverArt: '',
  share: false,
  publicURL: '',
  urlslug: '',
  sections: '',
  privateSpace: false,
  isdeleted: false,
  creator: user.username,
  clientid: user.company,
  createDate: new Date(user.createDate),
  updateDate: new Date(user.createDate),
  permissionType: 'Owner',
  membersCount: 1,
  spaceDeletedCount: 0,
  builtIn: true,
  deletedon: null,
  ...given,
});
