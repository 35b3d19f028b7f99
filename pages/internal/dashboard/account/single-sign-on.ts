/*
 * Lets the owner of a team set two-factor sign-in, single sign-on and a SCIM token. Opening the
 * tab makes a `TeamSignIn`, which loads everything once and redraws; `draw` shows a skeleton, a
 * problem or the sections from its fields. Later changes go to the service first and are then
 * noted in those fields or told in a notice.
 */
import { html, nothing } from 'lit';
import { QZ_AccountManager, QZ_LicenseManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { supportAccount } from '#common/records/people.ts';
import { switchBox } from '#common/widgets/fields/choices.ts';
import { notice } from '#common/widgets/notice.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { defaultRedirect, isOnThisMachine, type SSOSettings } from '#contract/records/ProviderRecord.ts';
import { askAboutService } from '#subjects/account/about-service.ts';
import type { AccountController, AccountTab } from './AccountController.ts';
import { accountField, form, section } from './parts.ts';

/** The tab on which a team sets how its members sign in; only its owner sees it. */
export const singleSignOnTab: AccountTab = {
  title: 'Team sign-in',
  icon: 'users',
  // A new object for each opening, so a token shown earlier is gone when the tab is opened again.
  open(account) {
    const team = new TeamSignIn(account);
    void team.load();
    return () => team.draw();
  },
};

type Teammate = { email: string; status: string };

class TeamSignIn {
  /**
   * Undefined until `load` has succeeded, and `draw` goes by that.
   */
  private settings?: SSOSettings;
  private is2FAOn = false;
  /** Whom the service asks for codes. */
  private about = '';
  /** Known only while the tab that made it is open. */
  private token = '';
  private problem = '';

  constructor(private readonly account: AccountController) {}

  async load(): Promise<void> {
    const { user } = this.account;
    try {
      // Both requests start here, and the third starts before anything is awaited, so the three
      // run side by side. If one fails, no settings are set and the tab shows the problem instead.
      const asked = [QZ_AccountManager.get2FA(user), QZ_LicenseManager.getLicenseData(user, user.company, false)] as const;
      const [is2FAOn, team, settings] = await Promise.all([...asked, QZ_AccountManager.getSSOSettings(user)]);
      const isOwnMachine = isOnThisMachine(new URL(QZ_Global.serverURL()));
      // A service on this machine is not asked how it treats mail. If no answer comes back from
      // one that is, it counts as sending mail.
      const sendsNoMail = !isOwnMachine && (await askAboutService())?.mail === 'kept';
      // All fields are set in one step after the last await, so a draw in between still finds no
      // settings and shows the skeleton.
      Object.assign(this, { is2FAOn, about: sendsNoMail ? withoutMail : aboutTeam(team?.userLicenses ?? []), settings });
    } catch (error) {
      this.problem = problemText(error);
    }
    this.account.redraw();
  }

  draw() {
    const { settings, problem } = this;
    if (!settings) return problem ? html`<p class="qz-quiet" role="alert">${problem}</p>` : skeleton();
    const twoFactor = { value: this.is2FAOn, write: (isOn: boolean) => void this.twoFASaveHandler(isOn) };
    const fields = [
      accountField('Issuer', 'issuer', { value: settings.issuer }),
      accountField('Client ID', 'clientId', { value: settings.clientId }),
    ];
    return [
      section(
        'Two-factor sign-in',
        `Everybody in your team enters a mailed code when they sign in. ${this.about}`,
        switchBox('Ask for a login code', twoFactor, { id: 'qz2FAEnabled' }),
      ),
      section(
        'Domains',
        'Give each domain of your team this record in its DNS. Single sign-on and SCIM then take everybody with an address there, also who has an account already, and nobody else.',
        html`<div class="account-form">${toCopy('TXT record', settings.domainRecord)}</div>`,
      ),
      section(
        'Single sign-on',
        `Register Quazel with your OpenID Connect provider as a public client, without a secret, that returns to ${defaultRedirect}. The provider has to send “email” with each sign-in, and “email_verified” as true or not at all. Keycloak sends false at first: switch “Email verified” on for your users.`,
        form<'issuer' | 'clientId'>(fields, 'Save', ({ issuer, clientId }) => this.saveSSOSettings(issuer.trim(), clientId.trim())),
      ),
      section(
        'SCIM API token',
        `With it your provider adds and removes members at ${QZ_Global.serverURL()}scim/v2.`,
        this.drawToken(settings),
      ),
    ];
  }

  private drawToken(settings: SSOSettings) {
    const generate = () => this.SSOSettingsGenerateAPIHandler(settings).catch(tellProblem);
    return html`<div class="account-form">
      ${this.token ? toCopy('Copy it now: it is not shown again', this.token) : nothing}
      <button class="qz-btn is-large" id=${settings.hasSCIMToken ? 'qzSSOSettingsSAMLAPIReGenerateBtn' : nothing} @click=${generate}>
        ${settings.hasSCIMToken ? 'Regenerate token' : 'Generate token'}
      </button>
    </div>`;
  }

  private async twoFASaveHandler(isOn: boolean): Promise<void> {
    const { user } = this.account;
    // Only the owner of the team's license may change this for everybody.
    if (!QZ_UserSession.isUser(user.teamLicenseOwner)) return;
    const isSaved = await QZ_AccountManager.update2FA(user, isOn).catch(() => false);
    // Changed only once the service has saved it. After a failure the redraw still draws from the
    // former value.
    if (isSaved) this.is2FAOn = isOn;
    this.account.redraw();
    if (!isSaved) return alert(`Error occured while enabling 2FA. Try again or contact ${supportAccount}`);
    await alert(isOn ? '2FA successfully enabled for all Team members' : '2FA successfully disabled for all Team members');
  }

  private async saveSSOSettings(issuer: string, clientId: string): Promise<void> {
    await QZ_AccountManager.saveSSOSettings(this.account.user, issuer, clientId);
    // An empty issuer is how single sign-on is turned off, so the words depend on that field
    // alone.
    notice(issuer ? 'Single sign-on is on' : 'Single sign-on is off', { icon: 'check' });
  }

  private async SSOSettingsGenerateAPIHandler(settings: SSOSettings): Promise<void> {
    const question =
      'Are you sure, you want to regenerate the SCIM API Token? Any SCIM provisioning using the existing key will stop working.';
    // The first token replaces nothing and needs no question. A further one ends the old, so it
    // has to be confirmed, and a cancel leaves the old one in use.
    if (settings.hasSCIMToken && !(await confirm(question, { action: 'Regenerate', danger: true }))) return;
    this.token = await QZ_AccountManager.generateSCIMToken(this.account.user);
    // `settings` is the same object that `draw` reads, so the redraw offers to regenerate, next to
    // the new token.
    settings.hasSCIMToken = true;
    this.account.redraw();
  }
}

const withoutMail = 'As your service sends no mail, it asks only those whose accounts were made for your team.';

/** Who is meant, and who is not yet. */
function aboutTeam(members: Teammate[]): string {
  // The user is left out here because the text names them as “you”. With A accepted and B pending
  // it says “These are you and A.” and then lists B as not in the team yet.
  const named = (wanted: string) => members.filter(({ status, email }) => status === wanted && !QZ_UserSession.isUser(email));
  const [mates, invited] = [named('accepted'), named('pending')].map((some) => some.map(({ email }) => email));
  // Pending people do not count here: with B invited and nobody accepted, it still says that you
  // are alone.
  const team = mates?.length ? `These are ${listed(['you', ...mates])}.` : 'That is you alone so far.';
  return invited?.length
    ? `${team} Not in the team yet, and without a code: ${listed(invited)}. “Resend invitation”, among the members of their space, asks them again.`
    : team;
}

const listed = (names: string[]) => new Intl.ListFormat('en').format(names);

function toCopy(label: string, text: string) {
  // Focusing the field selects its whole text, ready to be copied.
  const select = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select();
  // Bound as a property, unlike in `accountField`, so the field shows the present text when a new
  // token takes the place of the old.
  return html`<label class="qz-label">${label}<span class="qz-field is-large"><input readonly .value=${text} @focus=${select} /></span></label>`;
}
