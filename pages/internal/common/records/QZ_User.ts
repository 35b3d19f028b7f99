import { get_gravatar } from '../utils/addresses.ts';
import { date, dayText } from './dates.ts';
import { jsonObject } from './json.ts';
import { Field, own, record } from './record.ts';

type EmailAlert = { flag: { [application: string]: boolean } };

/** The signed-in user, whom most calls to the service carry as their first argument. Before a sign-in the texts are empty. */
export class QZ_User extends record(
  {
    firstName: '',
    lastName: '',
    /** The e-mail address, which is the user id everywhere. */
    username: '',
    /** Stays when the address changes. Not every service tells it. */
    accountId: new Field('', (given?: string) => given ?? ''),
    /** The session credential that the service issued. */
    password: '',
    /** The id of the company that owns the user's projects and workspaces. */
    company: '',
    /** The user name of the owner of the user's team. */
    teamLicenseOwner: '',
    isTeamLicenseOwner: false,
    type: '',
    accountType: '',
    pid: '',
    tokenKey: '',
    createDate: date,
    ipaddress: own(''),
    /** How many projects the user has, as the dashboard was last told. */
    sitemapCount: own(0),
    wireframeCount: own(0),
    mindcoveCount: own(0),
    totalProjectCount: own(0),
    emailAlert: new Field<EmailAlert, EmailAlert | string>(
      () => ({ flag: {} }),
      (given) => (typeof given === 'string' ? { flag: {}, ...jsonObject(given) } : given),
    ),
  },
  {
    profileImage: (user) => get_gravatar(user.username),
    /** The day the user joined. */
    createDateStr: (user) => dayText(user.createDate),
  },
) {}
