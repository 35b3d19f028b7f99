import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type AppCapability, appCaps } from '#contract/automations/caps.ts';
import type { App } from '#contract/automations/catalogue.ts';
import { userLocale } from '#contract/locale.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';
import { keyForm, messageLine } from '#subjects/connected-apps/key-form.ts';
import type { ConnectedApps, ConnectedAppsTab } from '../ConnectedApps.ts';
import type { QZ_AutomationsController as Controller } from '../QZ_AutomationsController.ts';
import { closeButton } from './page.ts';
import { joined, zapier } from './texts.ts';

/** The apps in use first, the others by their categories. */
export function appsView(controller: Controller): TemplateResult {
  const { apps, list } = controller;
  const inUse = ({ id, connected, expired }: App) => connected || expired || apps.usesOf(id) > 0;
  const others = apps.all.filter((app) => !inUse(app));
  const categories = list?.appCategories ?? [];
  const group = (heading: string, members: readonly App[]) =>
    members.length > 0 ? html`<h3 class="qz-heading">${heading}</h3>${rowsOf(apps, members)}` : nothing;
  return html`<header class="automations-head">
      <button class="qz-btn is-plain is-flush" @click=${() => apps.goBack()}>${icon('arrow-left')}${backLabel(controller)}</button>
      <h2 class="qz-title qz-grow">Apps</h2>${closeButton(controller)}
    </header>
    <p class="qz-quiet">Each app is signed in as you. Automations, Veka and the Rozuduv Edidori share the same sign-in.</p>
    ${rowsOf(apps, apps.all.filter(inUse))}
    ${categories.map(({ id, label }) =>
      group(
        label,
        others.filter(({ category }) => category === id),
      ),
    )}
    ${group(
      'More apps',
      others.filter(({ category }) => !categories.some(({ id }) => id === category)),
    )}
    <h3 class="qz-heading">Other apps, through Zapier</h3>
    <div class="automations-rows"><article class="automations-row">
      <span class="automations-apps">${appPicture('zapier')}</span>
      <div class="qz-grow"><b>Zapier</b><p class="qz-quiet">Thousands more apps can make Quazel boards and wireframes with a Zap</p></div>
      <a class="qz-btn" href=${zapier} target="_blank" rel="noopener noreferrer">Open Zapier</a>
    </article></div>`;
}

function backLabel({ apps, building }: Controller): string {
  const { builder } = building;
  if (apps.before !== 'builder' || !builder) return 'Automations';
  return builder.isNew ? 'New automation' : builder.copy.name || 'Automation';
}

const rowsOf = (apps: ConnectedApps, members: readonly App[]): unknown =>
  members.length > 0 ? html`<div class="automations-rows">${members.map((app) => row(apps, app))}</div>` : nothing;

function row(apps: ConnectedApps, app: App): TemplateResult {
  const { id, name, connected, expired, signIn } = app;
  const { busy, isConnecting } = apps.messageOf(app);
  const isOpen = apps.panels.has(id);
  const toggle = () => apps.togglePanel(id);
  const button = isConnecting
    ? html`<button class="qz-btn" @click=${() => apps.cancel(id)}>Cancel</button>`
    : busy || connected || apps.form === id || signIn === 'none'
      ? nothing
      : html`<button class="qz-btn ${apps.wantsUser(app) ? 'is-main' : ''}" aria-label="${expired ? 'Reconnect' : 'Connect'} ${name}" @click=${() => apps.open(id, true)}>${expired ? 'Reconnect' : 'Connect'}</button>`;
  return html`<article class="automations-row automations-app" data-app=${id}>
    <span class="automations-apps">${appPicture(id)}</span>
    <div class="qz-grow">
      <button class="automations-name" aria-expanded=${isOpen} @click=${toggle}>${name}</button>
      ${stateLine(apps, app)}
      ${apps.form === id ? keyForm(apps, app) : nothing}
      ${isOpen ? panel(apps, app) : nothing}
    </div>
    ${button}${toolButton(`${isOpen ? 'Hide' : 'Show'} what ${name} can do`, isOpen ? 'chevron-up' : 'chevron-down', toggle)}
  </article>`;
}

function stateLine(apps: ConnectedApps, app: App): TemplateResult {
  const { id, connected, expired, since, signIn } = app;
  const said = messageLine(apps.messageOf(app));
  if (said) return said;
  const uses = apps.usesOf(id);
  const state = expired
    ? 'The sign-in has run out'
    : connected
      ? 'Connected'
      : signIn === 'none'
        ? 'Not set up on this service'
        : 'Not connected';
  const day = since ? new Date(since).toLocaleDateString(userLocale(), { dateStyle: 'medium' }) : '';
  const fact = joined(
    connected && day ? `since ${day}` : '',
    uses > 0 ? `${counted(uses, 'automation')} ${uses === 1 ? 'uses' : 'use'} it` : '',
  );
  const tone = apps.wantsUser(app) ? 'warn' : connected ? 'ok' : 'off';
  return html`<p class="automations-state"><i class="automations-dot is-${tone}"></i>${state}${fact ? html`<span class="qz-quiet">${fact}</span>` : nothing}</p>`;
}

const tabs = { starts: 'Starts', reads: 'Reads', sends: 'Sends' } as const;
const none = { starts: 'It starts no automations.', reads: 'Nothing can be read from it.', sends: 'Nothing can be sent to it.' } as const;

function panel(apps: ConnectedApps, app: App): TemplateResult {
  const { id, name, connected } = app;
  const shown = apps.panels.get(id) ?? 'starts';
  const caps = appCaps(app);
  const tab = (key: ConnectedAppsTab) => {
    const choose = () => {
      apps.panels.set(id, key);
      apps.redraw();
    };
    return html`<button aria-pressed=${key === shown} @click=${choose}>${tabs[key]}<span class="qz-count">${caps[key].length}</span></button>`;
  };
  return html`<div class="automations-panel">
    ${connected ? signInButtons(apps, app) : nothing}
    <div class="qz-seg" role="group" aria-label="What ${name} can do">${tab('starts')}${tab('reads')}${tab('sends')}</div>
    ${caps[shown].length > 0 ? html`<ul>${caps[shown].map(capView)}</ul>` : html`<p class="qz-quiet">${none[shown]}</p>`}
    <p class="qz-quiet">Automations read from ${name}, and send to it only in a Then step you set up.</p>
  </div>`;
}

function signInButtons(apps: ConnectedApps, { id, name }: App): TemplateResult {
  const ask = (leaving: string) => () => {
    apps.leaving = leaving;
    apps.redraw();
  };
  if (apps.leaving !== id)
    return html`<p class="qz-line"><button class="qz-btn" @click=${() => apps.open(id, true)}>Reconnect</button><button class="qz-btn" @click=${ask(id)}>Disconnect ${name}</button></p>`;
  const uses = apps.usesOf(id);
  const effect = uses > 0 ? `Automations that use it pause until you connect it again.` : 'Quazel forgets your sign-in.';
  return html`<p class="qz-line" role="group" aria-label="Disconnect ${name}?"><span>${effect}</span><button class="qz-btn is-danger" @click=${() => apps.disconnect(id)}>Disconnect</button><button class="qz-btn" @click=${ask('')}>Keep</button></p>`;
}

const capView = ({ icon: name, title, lines, api, isOut }: AppCapability): TemplateResult => html`<li>
  ${icon(name)}<span class="qz-grow"><b>${title}</b>${lines.map((line) => html`<br />${line}`)}</span>
  ${isOut ? html`<span class="qz-tag">Not on this connection</span>` : nothing}${api ? html`<span class="qz-quiet">${api}</span>` : nothing}
</li>`;
