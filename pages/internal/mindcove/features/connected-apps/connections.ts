/*
 * Builds the dialog in which the user signs in to apps and applies one of them to a prompt. Each
 * redraw goes down the same path: the body picks a problem, a placeholder or the list, listOf
 * filters and groups the apps, card lays one out and buttons chooses what can be done with it.
 * Clicks change the connectors rather than anything here, and the dialog draws itself again when
 * the connectors tell their listeners. Only the search text and the loading problem belong to the
 * dialog, and they go when it closes.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText } from '#common/problems.ts';
import { searchField, toolButton } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { helpVideo } from '#common/widgets/help-video.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { App } from '#contract/automations/catalogue.ts';
import { matchesSearch } from '#contract/search.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';
import { keyForm, messageLine } from '#subjects/connected-apps/key-form.ts';
import type { AIConnectors } from './AIConnectors.ts';

/** The apps that the user is signed in to, and those that they could be, for one prompt. */
export async function openConnections(connectors: AIConnectors, surface: string): Promise<void> {
  // Kept outside the body, which runs again at each redraw and would otherwise forget what was
  // typed.
  const view = { typed: '', problem: '' };
  let stop: (() => void) | undefined;
  const load = () => {
    view.problem = '';
    // A new listing redraws through ingestListing, but a failure changes nothing there, so it has
    // to ask for the redraw itself.
    connectors.reload().catch((error) => {
      view.problem = problemText(error);
      connectors.redraw();
    });
  };
  // Not awaited: apps listed earlier show at once while a fresh listing is fetched.
  load();
  const wantsHelp = await openDialog<'help'>({
    title: 'Connections',
    width: 560,
    body(dialog) {
      // The body runs many times, so it subscribes only at the first; otherwise each redraw would
      // add one more listener.
      stop ??= connectors.onChange(() => dialog.redraw());
      const search = (typed: string) => {
        view.typed = typed;
        dialog.redraw();
      };
      // A problem takes the place of the list only before the first listing; after that the apps
      // already known stay on show.
      if (!connectors.loaded && view.problem)
        return emptyState('Your apps could not be listed', {
          icon: 'plug',
          text: view.problem,
          actions: html`<button class="qz-btn" @click=${load}>Try again</button>`,
        });
      const list = connectors.loaded ? listOf(connectors, surface, view.typed, dialog) : skeleton(4);
      return html`${searchField('Search apps', { value: view.typed, write: search })}${list}`;
    },
    footer: (dialog) => html`<button class="qz-btn is-plain is-flush is-large" @click=${() => dialog.close('help')}>How this works</button>
      <span class="qz-grow"></span><button class="qz-btn is-large" @click=${() => dialog.close()}>Done</button>`,
  });
  // Stops listening first, so that no redraw caused by closing the form reaches a dialog that is
  // gone.
  stop?.();
  connectors.closeForm();
  // Only the button for help closes with a value; Done gives undefined, and the function ends
  // here.
  if (wantsHelp) await showHelp();
}

function listOf(connectors: AIConnectors, surface: string, typed: string, dialog: Dialog<'help'>): unknown {
  // An app is found by its name, its items and the names of its queries, so a search for what it
  // can read works too.
  const textOf = ({ name, items, queries }: App) => [name, items, ...queries.map((query) => query.name)].join(' ');
  const found = connectors.apps.filter((app) => matchesSearch(textOf(app), typed));
  const section = (title: string, apps: readonly App[]) =>
    apps.length > 0
      ? html`<h3 class="qz-heading app-heading">${title}</h3><ul class="app-cards" aria-label=${title}>${apps.map((app) => card(connectors, surface, app, dialog))}</ul>`
      : nothing;
  // Blanks alone do not count as a search: with no apps, they give the text that there is nothing
  // to connect.
  if (found.length === 0)
    return html`<p class="qz-quiet">${typed.trim() ? `No app matches “${typed.trim()}”.` : 'There are no apps to connect.'}</p>`;
  // An app that has run out stays in the upper group: with connected false and expired true it
  // stands under Connected, and its button says Reconnect.
  const isConnected = ({ connected, expired }: App) => connected || expired;
  return [
    section('Connected', found.filter(isConnected)),
    section(
      'Available',
      found.filter((app) => !isConnected(app)),
    ),
  ];
}

/**
 * A message about signing in takes the place of the line that says what the app reads. The key
 * form shows only in the card whose id is connectors.form, so at most one is open.
 */
function card(connectors: AIConnectors, surface: string, app: App, dialog: Dialog<'help'>): TemplateResult {
  const { id, name, queries } = app;
  const reads = queries.map((query) => query.name).join(', ');
  return html`<li data-app=${id}>
    ${appPicture(id)}
    <div class="qz-grow">
      <b>${name}</b>${messageLine(connectors.messageOf(app)) ?? html`<p class="qz-quiet">${reads}</p>`}
      ${connectors.form === id ? keyForm(connectors, app) : nothing}
    </div>
    ${buttons(connectors, surface, app, dialog)}
  </li>`;
}

/**
 * The order of the tests matters: a sign-in under way must offer Cancel before the test for busy
 * would hide the buttons, and only a connected app gets as far as Apply and the menu.
 */
function buttons(connectors: AIConnectors, surface: string, app: App, dialog: Dialog<'help'>): unknown {
  const { id, name, connected, expired, signIn } = app;
  const { busy, isConnecting } = connectors.messageOf(app);
  if (isConnecting) return html`<button class="qz-btn" @click=${() => connectors.cancel(id)}>Cancel</button>`;
  if (busy || connectors.form === id) return nothing;
  const connect = () => connectors.connect(app);
  if (!connected) {
    if (signIn === 'none') return html`<span class="qz-quiet">Not set up on this service</span>`;
    const label = expired ? 'Reconnect' : 'Connect';
    return html`<button class="qz-btn" aria-label="${label} ${name}" @click=${connect}>${label}</button>`;
  }
  // Asked for this prompt alone: an app applied to another prompt still offers Apply here.
  const isActive = connectors.activeApp(surface)?.id === id;
  // Closes the dialog before applying, since an app applied to the chat prompt also opens the
  // conversation. Removing an app leaves the dialog open.
  const apply = () => {
    dialog.close();
    connectors.apply(id, surface);
  };
  const leave = async () => {
    const detail = 'Automations that use it pause until you connect it again.';
    if (await confirm(`Disconnect ${name}?`, { detail, action: 'Disconnect', refusal: 'Keep' })) await connectors.disconnect(id);
  };
  const more = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      { label: 'Sign in again', icon: 'refresh', run: connect },
      { label: 'Disconnect', icon: 'plug', run: () => void leave() },
    ]);
  return html`${
    isActive
      ? html`<button class="qz-btn" aria-label="Remove ${name} from this prompt" @click=${() => connectors.clear(surface)}>${icon('check')}Applied</button>`
      : html`<button class="qz-btn is-main" aria-label="Apply ${name}" @click=${apply}>Apply</button>`
  }${toolButton(`More for ${name}`, 'dots', more)}`;
}

const showHelp = () =>
  openDialog({
    title: 'Ask about your apps',
    width: 460,
    body: () => html`${helpVideo('mindcove/inapphelp/connections.webm')}
      <p>Connect an app once, and apply it to a prompt. What you ask there is answered from what the app holds, and only you can do that: nobody else on this board sees your apps.</p>`,
    footer: (dialog) => html`<button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close()}>Close</button>`,
  });
