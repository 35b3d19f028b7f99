/*
 * Shows the account settings as one modal dialog with a list of tabs beside the open one. Opening
 * a tab starts its loading and yields a function that draws it; each redraw renders the whole
 * dialog and calls that function again. A tab whose data comes later therefore keeps it to itself
 * and asks the account for a redraw. The window that frames the settings is told when they have
 * appeared and when they close, except on a quiet close.
 */
import './account.css';
import { html, nothing, render } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { focusByArrow } from '#common/widgets/lists/arrow-keys.ts';
import type { QZ_Main } from '../QZ_Main.ts';
import { aiTab } from './ai.ts';
import { connectedAppsTab } from './connected-apps.ts';
import { emailAlertsTab } from './email-alerts.ts';
import { passwordTab } from './password.ts';
import { profileTab } from './profile.ts';
import { singleSignOnTab } from './single-sign-on.ts';

export interface AccountTab {
  title: string;
  icon: IconName;
  /** Loads what the tab shows, and answers how it is drawn from then on. */
  open(account: AccountController): () => unknown;
}

/** The tabs by the ids of their buttons. */
const tabs = {
  qzAccountProfileBtn: profileTab,
  qzAccountPasswordBtn: passwordTab,
  qzAccountNotificationBtn: emailAlertsTab,
  qzAccountSSOBtn: singleSignOnTab,
  qzAccountConnectedAppsBtn: connectedAppsTab,
  qzAccountAIBtn: aiTab,
};
/**
 * Follows from the keys above, so a new tab there is a valid id here at once. The order of the
 * keys is the order of the buttons.
 */
export type AccountTabId = keyof typeof tabs;

/** The account settings, `qz_main.accountController`. */
export class AccountController {
  selectedAccountBtnID: AccountTabId = 'qzAccountProfileBtn';
  readonly user = QZ_UserSession.getUser();
  private readonly element = Object.assign(document.createElement('dialog'), {
    className: 'qz-whole account',
    ariaLabel: 'Account settings',
  });
  private content: () => unknown = () => nothing;

  constructor(readonly main: QZ_Main) {
    // Escape raises “cancel” on a modal dialog. Without this the dialog would shut but stay in the
    // page, and the framing window would not hear of it.
    this.element.addEventListener('cancel', () => this.close(), { signal: main.lifetime });
  }

  /**
   * The tab is drawn before the dialog shows, so that it does not appear empty. The element must
   * be in the document before `showModal`, which throws otherwise.
   */
  async openAccountSettingsModalHandler(tab: AccountTabId = 'qzAccountProfileBtn'): Promise<void> {
    const { element } = this;
    this.openAccountTab(tab);
    document.body.append(element);
    element.showModal();
    // `finished` rejects when an animation is cancelled, so settled is enough here: the framing
    // window has to get its message either way.
    await Promise.allSettled(element.getAnimations().map(({ finished }) => finished));
    this.main.tellFramingWindow('accountframeloaded');
  }

  /** Whether the user looks at this tab. */
  shows(tab: AccountTab): boolean {
    // Lets a tab that looks again after a pause find out whether it should go on. The selected id
    // outlives the dialog, hence the check that it is open.
    return this.element.open && tabs[this.selectedAccountBtnID] === tab;
  }

  openAccountTab(id: AccountTabId): void {
    this.selectedAccountBtnID = id;
    // The former content stays until `open` returns. A tab must therefore not redraw while it
    // opens, or its title would stand over the content of the tab before.
    this.content = tabs[id].open(this);
    this.redraw();
  }

  /** The account frame stays, for the answer that is still to come. */
  closeQuietly(): void {
    this.element.close();
    this.element.remove();
  }

  close(): void {
    this.closeQuietly();
    this.main.tellFramingWindow('accountframeclose');
  }

  /** Other windows, and the next start without the service, know the user as changed here. */
  async keepUser(): Promise<void> {
    // Only these three fields are laid over the stored login, and the rest stays as stored. Where
    // no login is stored, none is created.
    const { firstName, lastName, emailAlert } = this.user;
    this.main.redraw();
    const stored = await shell.signedInUser();
    if (stored) await shell.keepLogin({ ...stored, firstName, lastName, emailAlert }, this.main.thirdPartyAuthAccess);
  }

  redraw(): void {
    const { title } = tabs[this.selectedAccountBtnID];
    // Single sign-on is offered only to the user who owns the team's license. This hides the
    // button alone: opening the tab by its id is not checked.
    const offered = (Object.keys(tabs) as AccountTabId[]).filter(
      (id) => id !== 'qzAccountSSOBtn' || QZ_UserSession.isUser(this.user.teamLicenseOwner),
    );
    render(
      html`<div class="qz-window">
        <header class="qz-bar">
          <button class="qz-tool" aria-label="Close settings" @click=${() => this.close()}>${icon('chevron-left')}</button>
          <strong class="qz-name qz-grow">Account settings</strong>
        </header>
        <div class="qz-side">
          <div class="qz-list" role="tablist" aria-orientation="vertical" @keydown=${(event: KeyboardEvent) => focusByArrow(event, 1)?.click()}>
            ${offered.map((id) => this.tabButton(id))}
          </div>
        </div>
        <div class="qz-well qz-scroll" role="tabpanel" aria-label=${title}>
          <div class="account-page"><h1 class="qz-title">${title}</h1>${this.content()}</div>
        </div>
      </div>`,
      this.element,
    );
  }

  /**
   * Only the open tab can be reached with the Tab key; from there the arrow keys move on and
   * click, which opens the tab they reach. `autofocus` puts the focus on the open tab when the
   * dialog shows.
   */
  private tabButton(id: AccountTabId) {
    const isOpen = id === this.selectedAccountBtnID;
    const open = () => this.openAccountTab(id);
    return html`<button id=${id} class="qz-row" role="tab" aria-selected=${isOpen} aria-current=${isOpen ? 'page' : nothing} tabindex=${isOpen ? 0 : -1} ?autofocus=${isOpen} @click=${open}>
      ${icon(tabs[id].icon)}${tabs[id].title}
    </button>`;
  }
}
