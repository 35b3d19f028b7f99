/*
 * Lists the agents and browser notifications that can reach the account, each with a button to
 * disconnect it. `keys` starts loading at once and returns a draw function that reads the shared
 * `list`. Ending a key loads the list anew, and each load ends in a redraw.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_AccountManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { dayText } from '#common/records/dates.ts';
import type { AccountKey } from '#contract/managers/QZ_AccountManager.ts';
import type { AccountController } from './AccountController.ts';
import { section } from './parts.ts';

const kinds = {
  agent: { name: 'Agent for automations', sign: 'sparkles', since: 'Connected' },
  notifications: { name: 'Notifications in a browser', sign: 'bell', since: 'Last used' },
} as const;

/** What else has a key to the account. Answers how it is drawn, which is nothing where there is none. */
export function keys(account: AccountController): () => unknown {
  let list: readonly AccountKey[] = [];
  const load = async () => {
    // A failed request gives an empty list, so the whole section disappears and no problem is
    // told.
    list = await QZ_AccountManager.listKeys(account.user).catch(() => []);
    account.redraw();
  };
  // The row stays until the service has ended the key and the new list is in. On a failure the
  // list is left as it was.
  const end = ({ kind, id }: AccountKey) => QZ_AccountManager.endKey(account.user, kind, id).then(load, tellProblem);
  void load();
  const row = (key: AccountKey) => {
    const { name, sign, since } = kinds[key.kind];
    return html`<li>
      ${icon(sign, 'large')}<span class="qz-grow">${name}<small>${key.date ? `${since} ${dayText(key.date)}` : nothing}</small></span>
      <button class="qz-btn" @click=${() => end(key)}>Disconnect</button>
    </li>`;
  };
  const about = 'They work for you, or tell you of calls, without a window. A new password disconnects them all, and your browsers too.';
  return () => (list.length > 0 ? section('Agents and notifications', about, html`<ul class="qz-people">${list.map(row)}</ul>`) : nothing);
}
