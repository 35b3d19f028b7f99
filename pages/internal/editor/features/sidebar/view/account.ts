/*
 * Draws the signed-in user at the foot of the sidebar, with the AI credits left and the button of
 * the notices, and builds the account menu when its button is pressed. Block and menu read the
 * credits through one helper, so both call them low at the same point. `photoTime` outlives a
 * single drawing: closing the settings sets it, and the redraw that follows asks for the photo
 * anew.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shared, shell } from '#common/shell.ts';
import { chooseTheme, currentTheme } from '#common/theme.ts';
import { countText } from '#common/utils/amounts.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { openAccountFrame } from '#subjects/account/account-frame.ts';
import { type AICredits, readCredits, resetDay } from '#subjects/account/ai-credits.ts';
import { alertButton } from '#subjects/notices/alert-panel.ts';
import { knownLayout } from '#subjects/workspaces/layout.ts';
import type { QZ_WorkspaceSidebarController as Sidebar } from '../QZ_WorkspaceSidebarController.ts';

/** When the account settings last closed: the photo may be another since. */
let photoTime = 0;

/** The user who is signed in, with the bell and the menu of the account. */
export function accountBlock(sidebar: Sidebar): TemplateResult {
  const { firstName, lastName, username, profileImage } = QZ_UserSession.getUser();
  // With both names empty only the space between them is left, which `trim` removes, so the
  // username stands in.
  const name = `${firstName} ${lastName}`.trim() || username;
  // The changed query makes the browser load the photo again; the `&` needs an address that
  // already has a query. The same time is the key of the avatar below, so its elements are built
  // anew as well.
  const picture = photoTime ? `${profileImage}&timestamp=${photoTime}` : profileImage;
  const credits = creditsOf(sidebar.credits);
  const open = ({ currentTarget }: Event) => openAccountMenu(sidebar, currentTarget as HTMLElement);
  return html`<div class="qz-account">
    <label for="account-button">
      ${keyed(photoTime, avatar({ name, id: username, picture }))}
      <span class="qz-grow qz-clip" id="qzWSAccountName">
        ${name}${credits ? html`<small id="qzWSAccountCredits" class=${credits.look}>${countText(credits.left)} AI credits</small>` : nothing}
      </span>
    </label>
    ${alertButton(sidebar.alerts, 9)}
    <button id="account-button" class="qz-tool" aria-label="Account" aria-haspopup="menu" @click=${open}>${icon('settings')}</button>
  </div>`;
}

/**
 * Theme, website and layout are looked up at each opening, so the entries fit the state of that
 * moment. An entry whose condition fails stands in the list as `false`.
 */
function openAccountMenu(sidebar: Sidebar, button: HTMLElement): void {
  const { bar } = sidebar;
  const isDark = currentTheme() === 'dark';
  const hasWebsite = Boolean(shared.service.hosts?.website);
  const visit = (path: string) => () => shell.openInSystemBrowser(QZ_Global.websiteURL() + path);
  const openSupport = async () => (await keysWaitFor(import('#subjects/account/contact-support.ts'))).openContactForm('Message sent');
  const openSettings = async () => {
    // A truthy answer from the settings ends in `logout`, not in the `confirmLogout` of the menu.
    // Otherwise the time has to be set before the redraw, which reads it.
    if (await openAccountFrame()) return bar.logout();
    photoTime = Date.now();
    sidebar.redraw();
  };
  openMenu(
    button,
    [
      { label: 'Account settings', icon: 'user', run: openSettings },
      { label: isDark ? 'Light theme' : 'Dark theme', icon: isDark ? 'sun' : 'moon', run: () => chooseTheme(isDark ? 'light' : 'dark') },
      'line',
      { label: "What's new", icon: 'gift', run: () => sidebar.whatsNew.openWhatsNew() },
      hasWebsite && { label: 'Help articles', icon: 'help', run: visit('help/') },
      hasWebsite && { label: 'Developer console', icon: 'code', run: visit('developers/console/') },
      { label: 'Contact support', icon: 'mail', run: openSupport },
      'line',
      !knownLayout().locked && { label: 'Switch to the old layout', icon: 'layout-grid', run: () => bar.switchToOldLayout() },
      { label: 'Log out', icon: 'logout', run: () => bar.confirmLogout() },
    ],
    { head: creditPanel(sidebar.credits) },
  );
}

/**
 * Without readable credits it is undefined, and the menu gets no panel as its head.
 */
function creditPanel(given: AICredits): TemplateResult | undefined {
  const credits = creditsOf(given);
  if (!credits) return undefined;
  const { left, total, look } = credits;
  return html`<div id="qzWSAccountMenuCredits" class="qz-credits ${look && 'is-low'}">
    <span class="qz-grow">AI credits</span><span class="qz-count">${countText(left)} / ${countText(total)} left</span>
    <progress class="qz-progress" aria-label="AI credits" max=${total} value=${left}></progress>
    <small>Resets ${resetDay()}</small>
  </div>`;
}

function creditsOf(given: AICredits): { left: number; total: number; look: string } | undefined {
  const credits = readCredits(given);
  // The limit itself counts as low: of 1000 in total, 150 left get the class and 151 do not.
  // Missing credits are passed on as they are, so the callers need just one test.
  return credits && { ...credits, look: credits.left <= 0.15 * credits.total ? 'qzWSLow' : '' };
}
