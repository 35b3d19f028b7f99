/*
 * Draws the column beside the builder: the main button, the model settings when they are open, one
 * card and the figures of use. The main button depends on the state, checked in this order: an app
 * that must be connected, a new automation, then a kept one. Work that runs, saves or turns on a
 * new automation goes through `press`, which afterwards moves the focus to an invalid field. Model
 * and agent choices are written to the builder's copy, and the sentence of what is going on comes
 * from `builder.status`.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { countText } from '#common/utils/amounts.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { contentTypeOf } from '#contract/automations/catalogue.ts';
import { setAgent } from '#contract/automations/choices.ts';
import { modeOf } from '#contract/automations/modes.ts';
import { byHandTip } from '#contract/automations/remarks.ts';
import { makeNoun } from '#contract/automations/wordings.ts';
import { withArticle } from '#contract/automations/words.ts';
import { userLocale } from '#contract/locale.ts';
import type { AutomationBuilder } from '../AutomationBuilder.ts';
import type { BuilderFrame } from './builder-page.ts';

/** The button that all leads to, and how it goes. */
export function sideColumn(builder: AutomationBuilder, frame: BuilderFrame): TemplateResult {
  const { status, around } = builder;
  // An error or work in progress takes the place of the run card, so the two are not shown
  // together.
  return html`<aside class="builder-side">
    ${mainButtons(builder, frame)}
    ${builder.areModelsOpen ? modelSettings(builder) : nothing}
    ${status.error || status.busy ? statusCard(builder) : frame.runCard}
    ${figures(around.usage, frame.usualRun)}
  </aside>`;
}

function mainButtons(builder: AutomationBuilder, { isRunning }: BuilderFrame): TemplateResult {
  const { appToConnect: app, around, isNew, status, todo, copy } = builder;
  const isBusy = Boolean(status.busy);
  // Where the surroundings offer no way to connect, this is skipped and the usual buttons follow.
  if (app && around.connect) {
    // Connecting goes straight on to turning on only for a new automation with nothing left to
    // fill in. The same flag shapes the label and is handed to `connect`, so the button does what
    // it says: an expired app then reads "Reconnect … and turn on".
    const turnsOn = isNew && !todo;
    const label = `${app.expired ? 'Reconnect' : 'Connect'} ${app.name}${turnsOn ? ' and turn on' : ''}`;
    return html`<button class="qz-btn is-large is-main" ?disabled=${isBusy} @click=${() => around.connect?.(app, turnsOn)}>${label}</button>
      ${turnsOn ? html`<p class="qz-quiet">${app.form ? '' : `${app.name} opens in a new window to sign in. `}This turns on when you are done.</p>` : nothing}`;
  }
  const tip = byHandTip(copy, around.catalogue);
  const tipView = tip ? html`<p class="qz-quiet qz-line builder-tip">${icon('bulb')}<span>${tip}</span></p>` : nothing;
  const run = () => press(builder.run());
  // Running is blocked by a run in progress as well, which the button that turns on does not look
  // at.
  const isOff = isBusy || isRunning || todo !== undefined;
  // A trial run is offered beside the main button, but not for a manual trigger or while the event
  // has yet to name a board. The tip is drawn only together with that trial button.
  if (isNew)
    return html`<div class="builder-buttons"><button class="qz-btn is-large is-main qz-grow" ?disabled=${isBusy || todo !== undefined} @click=${() => press(builder.turnOn())}>${todo?.text ?? mainLabel(builder)}</button>${gear(builder)}</div>
      ${runsByHand(builder) && copy.when?.kind !== 'manual' ? html`<button class="qz-btn is-large" ?disabled=${isOff} @click=${run}>${icon('player-play')}Try it once</button>${tipView}` : nothing}`;
  // A kept automation that cannot be run by hand gets a sentence in place of the button. Saving
  // and turning off are hidden during a run.
  const button = runsByHand(builder)
    ? html`<button class="qz-btn is-large is-main qz-grow" ?disabled=${isOff} @click=${run}>${todo ? todo.text : [icon('player-play'), isRunning ? 'Running…' : 'Run now']}</button>`
    : html`<p class="qz-grow">It runs by itself when something happens.</p>`;
  return html`<div class="builder-buttons">${button}${gear(builder)}</div>${tipView}${isRunning ? nothing : saveArea(builder)}`;
}

const mainLabel = ({ copy, problem }: AutomationBuilder) =>
  problem?.text.replace(/\.$/, '') ?? (copy.when?.kind === 'manual' ? 'Save it' : 'Turn it on');

/** Leads the user to a field that they have left out. */
async function press(work: Promise<unknown>): Promise<void> {
  await work;
  // The search runs two frames after the work has ended, which leaves time for a redraw to mark
  // the field. It takes the first marked field in the document and does nothing when there is
  // none. If the work rejects, this line is not reached.
  inNextFrame(() => inNextFrame(() => document.querySelector<HTMLElement>('.builder [aria-invalid="true"]')?.focus()));
}

/** A board that an event is about is known once one has happened. */
const runsByHand = ({ copy, around }: AutomationBuilder): boolean =>
  !copy.in?.mode.startsWith('event') || Boolean(copy.id && around.find(copy.id)?.runs.length);

function saveArea(builder: AutomationBuilder): TemplateResult {
  const { isChanged, status, todo, copy } = builder;
  const isBusy = Boolean(status.busy);
  if (isChanged)
    return html`<button class="qz-btn is-large" ?disabled=${isBusy || todo !== undefined} @click=${() => press(builder.save())}>Save changes</button>`;
  return html`<p class="qz-line builder-saved">${icon('check')}<span class="qz-grow">All changes saved</span><button class="qz-link" ?disabled=${isBusy} @click=${() => builder.toggle()}>${copy.active ? 'Turn off' : 'Turn on'}</button></p>`;
}

function statusCard({ status, around }: AutomationBuilder): TemplateResult {
  const { busy, error, fix } = status;
  // Busy comes before the error, so a message from an earlier try is not shown while new work is
  // going on.
  if (busy) return html`<p class="automations-run qz-line" role="status"><i class="qz-spinner"></i>${busy}</p>`;
  // The `false` tells `connect` not to turn the automation on afterwards, unlike the main button
  // for a new one.
  const connect =
    fix && around.connect && html`<button class="qz-btn" @click=${() => around.connect?.(fix.app, false)}>${fix.label}</button>`;
  return html`<div class="automations-run is-danger" role="alert"><p>${error}</p>${connect ?? nothing}</div>`;
}

function figures(usage: AutomationBuilder['around']['usage'], usualRun: string | undefined): unknown {
  const { runsUsed, credits } = usage ?? {};
  // Rows without a value are dropped: no usage yet leaves out the first two, and a credit total of
  // 0 leaves out the credits. Zero runs are kept and read "0".
  const rows = [
    ['Runs this month', runsUsed?.toLocaleString(userLocale())],
    ['AI credits left', credits?.total ? `${countText(credits.left)} of ${countText(credits.total)}` : undefined],
    ['A run usually takes', usualRun],
  ].filter(([, value]) => value !== undefined);
  return rows.length > 0
    ? html`<dl class="builder-figures">${rows.map(([name, value]) => html`<dt>${name}</dt><dd>${value}</dd>`)}</dl>`
    : nothing;
}

// The AI that makes it

function gear(builder: AutomationBuilder): unknown {
  const { copy, around, areModelsOpen } = builder;
  // In this mode things are added as they are, with no AI, so there is no model to choose.
  if (modeOf(copy) === 'copy') return nothing;
  const isLocal = copy.make.agent === 'local';
  const title = isLocal ? 'Your local agent' : modelOf(builder);
  const toggle = () => {
    builder.areModelsOpen = !areModelsOpen;
    around.redraw();
  };
  return html`<button class="qz-btn is-large builder-gear" title=${title} aria-label="Model settings: ${title}" aria-expanded=${areModelsOpen} @click=${toggle}>${icon(isLocal ? 'robot' : 'settings')}</button>`;
}

/**
 * This label also serves as a marker: `modelSettings` compares the result of `modelOf` with it, so
 * both have to use this constant.
 */
const automatic = 'Auto (Best for task)';
const modelOf = ({ copy, around }: AutomationBuilder): string =>
  around.models.find(({ id }) => id === copy.make.modeltype)?.label ?? automatic;

function modelSettings(builder: AutomationBuilder): TemplateResult {
  const { copy, around } = builder;
  const isLocal = copy.make.agent === 'local';
  // The automatic option has an empty value, so choosing it writes an empty `modeltype`.
  const choose = ({ currentTarget }: Event) => builder.changeMake({ modeltype: (currentTarget as HTMLSelectElement).value });
  const close = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // Escape closes just this panel; stopping the event keeps handlers on outer elements from
    // acting on the same key press.
    event.preventDefault();
    event.stopPropagation();
    builder.areModelsOpen = false;
    around.redraw();
  };
  // A stored model that is not in the list counts as automatic: `modelOf` finds no label, `chosen`
  // becomes empty and the first option is selected.
  const chosen = modelOf(builder) === automatic ? '' : copy.make.modeltype;
  return html`<div class="builder-models" role="dialog" aria-label="Model Settings" @keydown=${close}>
    <p><b>Model Settings</b><br /><span class="qz-quiet">Who makes this automation's boards</span></p>
    <h4>Local Agent</h4>
    ${agentRow(builder)}
    <h4>Main Model</h4>
    <select class="qz-select" aria-label="Main Model" ?disabled=${isLocal} @change=${choose}>
      <option value="" ?selected=${!chosen}>${automatic}</option>${around.models.map(({ id, label }) => html`<option value=${id} ?selected=${id === chosen}>${label}</option>`)}
    </select>
    ${isLocal ? html`<p class="qz-quiet">Your local agent writes it, so this model is not used. Disable the local agent to use it.</p>` : nothing}
  </div>`;
}

/**
 * The checks run from the choice already made to the reasons against offering it. A local agent in
 * use comes first, so it can be disabled whatever the type is. The missing type has to be handled
 * before `type.agent` is read.
 */
function agentRow(builder: AutomationBuilder): TemplateResult {
  const { copy, around } = builder;
  const { catalogue, bridge } = around;
  const type = contentTypeOf(catalogue, copy);
  if (copy.make.agent === 'local') {
    const disable = () => builder.change(setAgent(copy, undefined, catalogue));
    const agent = bridge.agent && ` (${bridge.agent})`;
    const state = bridge.isConnected
      ? `Your Bridge is connected${agent}. Each run is made by your own agent, using no credits.`
      : html`Your Bridge is not connected, so runs will fail until it is. <button class="qz-link" @click=${() => bridge.connect()}>${bridge.isAwaited ? 'Waiting for the Bridge…' : 'Connect'}</button>`;
    return html`<p class="qz-line"><span class="qz-grow">Runs on your machine</span><button class="qz-btn" title="Go back to Quazel AI" @click=${disable}>Disable</button></p>
      <p class="qz-quiet">${state}</p>`;
  }
  if (!type) return html`<p class="qz-quiet">Pick what it makes first. Then you can choose your local agent if it can make that.</p>`;
  if (copy.make.build) return html`<p class="qz-quiet">Your local agent cannot fill in details, so Quazel AI does.</p>`;
  if (!type.agent)
    return html`<p class="qz-quiet">Your local agent cannot make ${withArticle(makeNoun(copy, catalogue))}, so Quazel AI makes it.</p>`;
  if (!bridge.isOffered) return html`<p class="qz-quiet">No Bridge is connected. You can connect your local agent on a whiteboard.</p>`;
  // Reads `builder.copy` again and not the `copy` of this draw, because connecting takes time and
  // edits made meanwhile would be lost.
  const choose = () => builder.change(setAgent(builder.copy, 'local', catalogue));
  // The agent is chosen only if connecting succeeds; otherwise the automation stays as it is.
  const connect = async () => (await bridge.connect()) && choose();
  const row = bridge.isConnected
    ? html`<span class="qz-grow">Use Local Agent</span><button class="qz-btn" @click=${choose}>Use</button>`
    : html`<span class="qz-grow">Connect Local Agent</span><button class="qz-btn" title="Run generation on your own AI agent through Quazel Bridge" @click=${connect}>${bridge.isAwaited ? 'Waiting for the Bridge…' : 'Connect'}</button>`;
  return html`<p class="qz-line">${row}</p><p class="qz-quiet">Run generation on your own AI agent, on this machine, using no credits.</p>`;
}
