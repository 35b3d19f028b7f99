/*
 * Draws the section in which the user connects and disconnects browsers. The list and the newest
 * key are kept for as long as the tab is open, and the drawing function reads both. Connecting and
 * disconnecting go to the service first and then load the list again, which also redraws; so the
 * rows show what the service knows, not a guess made here.
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_ClipManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { dayText } from '#common/records/dates.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import type { AccountController } from './AccountController.ts';
import { section } from './parts.ts';

type Browser = Awaited<ReturnType<typeof QZ_ClipManager.listBrowsers>>[number];

/** The browsers that may send clips to the user's boards. Answers how they are drawn. */
export function browsers(account: AccountController): () => unknown {
  // Undefined while loading and after a failed load, and then the whole section is left out. An
  // empty list still draws it, with the steps and the button.
  let list: readonly Browser[] | undefined;
  // Held only here, so it is gone once the tab is opened anew.
  let key = '';
  const load = async () => {
    list = await QZ_ClipManager.listBrowsers(account.user).catch(() => undefined);
    account.redraw();
  };
  // The key is set before the list loads, because the redraw at the end of loading is what brings
  // it to the screen, together with the new row.
  const connect = async () => {
    key = await QZ_ClipManager.connectBrowser(account.user);
    await copyText(key, 'Key copied: paste it into the extension');
    await load();
  };
  // The rows do not tell which browser the shown key belongs to, so it goes away whichever one is
  // disconnected.
  const disconnect = async (id: number) => {
    await QZ_ClipManager.disconnectBrowser(account.user, id);
    key = '';
    await load();
  };
  void load();
  const row = ({ id, createDate, lastUse }: Browser) =>
    html`<li>
      ${icon('world', 'large')}<span class="qz-grow">Browser of ${dayText(createDate)}<small>${lastUse ? `Last used ${dayText(lastUse)}` : 'Waits for its key'}</small></span>
      <button class="qz-btn" @click=${() => disconnect(id).catch(tellProblem)}>Disconnect</button>
    </li>`;
  const steps = html`<ol class="account-steps">
    <li>Where Quazel was installed from, run <code>npm run extension</code>.</li>
    <li>Open <code>chrome://extensions</code> in your browser, switch “Developer mode” on, choose “Load unpacked” and take the folder <code>extension/out</code>.</li>
    <li>Connect the browser here, and paste its key into the extension.</li>
  </ol>`;
  const shownKey = () => html`<div class="qz-line">
    <code class="qz-clip qz-grow">${key}</code><button class="qz-tool" aria-label="Copy the key" @click=${() => copyText(key)}>${icon('copy')}</button>
  </div>`;
  // The steps stay until some browser has been used. Right after the first connection the user
  // thus sees the steps, a row that waits for its key, and the key itself; after the first use the
  // steps are gone.
  const content = () => [
    list?.some(({ lastUse }) => lastUse) ? nothing : steps,
    list && list.length > 0 ? html`<ul class="qz-people">${list.map(row)}</ul>` : nothing,
    key ? shownKey() : nothing,
    html`<div><button class="qz-btn is-large" @click=${() => connect().catch(tellProblem)}>Connect a browser</button></div>`,
  ];
  const about = 'An extension takes pages, pictures and recordings from the web to your boards. Each browser has a key of its own.';
  return () => (list ? section('Clips from your browser', about, content()) : nothing);
}
