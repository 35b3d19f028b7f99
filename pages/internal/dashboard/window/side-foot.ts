/*
 * Draws the foot of the side bar, from the AI credits to the button that opens the account menu.
 * The label and that button are tied by the id account-button, so a click on the user's name opens
 * the menu too.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { aiCredits } from '#subjects/account/ai-credits.ts';
import { alertButton } from '#subjects/notices/alert-panel.ts';
import type { QZ_Main } from '../QZ_Main.ts';
import { openAccountMenu } from './account-menu.ts';
import { ownAvatar } from './own-avatar.ts';

/** The user who is signed in, below the list of workspaces. */
export function sideFoot(main: QZ_Main): TemplateResult {
  const user = QZ_UserSession.getUser();
  // Two empty names join to a single space, which trim removes, so the username is shown.
  const name = `${user.firstName} ${user.lastName}`.trim() || user.username;
  return html`${aiCredits(main.credits)}
    <div class="qz-account">
      <label for="account-button">${ownAvatar(main)}<span class="qz-clip qz-grow">${name}</span></label>
      ${alertButton(main.dashboardController.alertController)}
      <button id="account-button" class="qz-tool" aria-label="Account" aria-haspopup="menu" @click=${(event: Event) => openAccountMenu(main, event)}>
        ${icon('settings')}
      </button>
    </div>`;
}
