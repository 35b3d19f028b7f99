/*
 * Puts four parts under one tab: the authorized apps, the browsers, the keys and the addresses for
 * agents. The apps start as a skeleton, which the answer of the service replaces before a redraw.
 * The browsers load by themselves and redraw through the same account, so a slow part does not
 * hold up the others. The agents are read from the shared state at each draw.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_DerezManager } from '#common/managers.ts';
import { dayText } from '#common/records/dates.ts';
import { shared } from '#common/shell.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { skeleton } from '#common/widgets/progress.ts';
import type { ConnectedApp } from '#contract/records/ProviderRecord.ts';
import { isKnownAsClassic } from '#subjects/workspaces/layout.ts';
import type { AccountController, AccountTab } from './AccountController.ts';
import { browsers } from './browsers.ts';
import { keys } from './keys.ts';

export const connectedAppsTab: AccountTab = {
  title: 'Connected apps',
  icon: 'link',
  open(account) {
    let content = skeleton();
    // Success and failure both end in a template, so the step after them need not know which it
    // was. The second handler covers a failed request only, not an error while the list is drawn.
    void QZ_DerezManager.listConnectedApps(account.user)
      .then(
        (apps) => list(apps, account),
        () => html`<p class="qz-quiet" role="alert">Could not load your authorized apps. Close settings and try again.</p>`,
      )
      .then((loaded) => {
        content = loaded;
        account.redraw();
      });
    // Made once for each opening, outside the drawing function. `browsers` starts to load when it
    // is called and redraws afterwards, so a call during drawing would load and redraw without
    // end.
    const [ownBrowsers, ownKeys] = [browsers(account), keys(account)];
    return () => [content, ownBrowsers(), ownKeys(), agents()];
  },
};

function list(apps: ConnectedApp[], account: AccountController): TemplateResult {
  if (apps.length === 0) return noApps(account);
  const row = ({ name, description, createDate }: ConnectedApp) =>
    html`<li>${icon('link', 'large')}<span class="qz-grow">${name}<small>${description}</small></span><span class="qz-quiet">Since ${dayText(createDate)}</span></li>`;
  return html`<ul class="qz-people">${apps.map(row)}</ul>`;
}

/** The workspace window, over which the settings lie, has the apps that boards read. */
function noApps(account: AccountController): TemplateResult {
  const text = 'What you allow to use your account shows here.';
  // The way to Automations is offered only inside a frame and in the new layout. Elsewhere the
  // plain text has to do.
  if (!account.main.accountFrame || isKnownAsClassic()) return emptyState('No connected apps', { icon: 'link', text });
  // The framing window is led to the apps first, and then the settings that lie over it close.
  const open = () => {
    parent.location.hash = '#/automations/apps';
    account.close();
  };
  return emptyState('No connected apps', {
    icon: 'link',
    text: `${text} Your mail and other apps, which boards can read, are in Automations.`,
    actions: html`<button class="qz-btn" @click=${open}>Open the apps in Automations</button>`,
  });
}

/** The addresses at which the user's own agents reach what is open. */
function agents(): unknown {
  // With neither an address nor a problem the part is left out. When both are set the address
  // wins, and the problem is not shown.
  const { url, problem } = shared.agents;
  if (!url && !problem) return nothing;
  const row = (name: string, address: string) =>
    html`<li>
      ${icon('sparkles', 'large')}<span class="qz-grow">${name}<small>${address}</small></span>
      <button class="qz-tool" aria-label="Copy the address for ${name.toLowerCase()}" @click=${() => copyText(address)}>${icon('copy')}</button>
    </li>`;
  // The name of each agent's path is put straight behind the address, which must therefore end
  // with a slash.
  return html`<h3 class="qz-heading">AI agents on this computer</h3>
    <p class="qz-quiet">
      ${url ? 'They draw on the board that you have open. Add an address to your agent as an MCP server (HTTP).' : `They cannot reach your boards. ${problem}`}
    </p>
    ${url ? html`<ul class="qz-people">${row('Whiteboards', `${url}mindcove`)}${row('Wireframes', `${url}lattico`)}</ul>` : nothing}`;
}
