import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { rows } from '#common/templates.ts';
import { choice } from '#common/widgets/controls.ts';
import type { HistoryFilter, KeptAutomation } from '#contract/automations/calls.ts';
import { type AutomationRun, triggerKinds } from '#contract/automations/run.ts';
import { thenPhrase } from '#contract/automations/wordings.ts';
import { withCapitalFirst } from '#contract/automations/words.ts';
import { sendRun } from '../automation-actions.ts';
import type { QZ_AutomationsController as Controller } from '../QZ_AutomationsController.ts';
import { creditsText, duration, joined, moment } from './texts.ts';

const filters: Readonly<Record<HistoryFilter, string>> = {
  '': 'All',
  done: 'Made',
  skipped: 'Skipped',
  failed: 'Failed',
  waiting: 'Waits for you',
};
const chips = { done: 'Made', skipped: 'Skipped', failed: 'Failed', running: 'Running', queued: 'Waiting' };
const sendStates = { waiting: 'Waits for your tap', sending: 'Sending', sent: 'Sent', failed: 'Not sent' };

/** All runs of one automation. */
export function historyView(controller: Controller): TemplateResult {
  const { history } = controller;
  const automation = history && controller.find(history.id);
  if (!history || !automation) return html``;
  const { runs, filter, problem } = history;
  const none = filter ? 'No run has ended like that.' : 'It has not run yet.';
  return html`<div class="automations-history"><button class="qz-btn is-plain is-flush" @click=${() => controller.building.edit(automation)}>${icon('arrow-left')}${automation.name}</button>
    <h3 class="qz-heading">History</h3>
    ${choice('Show', { value: filter, write: (value) => controller.showHistory(history.id, value) }, filters)}</div>
    ${problem ? html`<p class="qz-message is-danger" role="alert">${problem}</p>` : nothing}
    <div class="automations-rows">${rows(runs, (run) => runRow(controller, automation, run))}</div>
    ${runs.length === 0 ? html`<p class="qz-quiet">${none}</p>` : nothing}`;
}

function runRow(controller: Controller, automation: KeptAutomation, run: AutomationRun): TemplateResult {
  const { status, createdAt, startedAt, finishedAt, triggerKind, boardId, boardTitle, reason, thenStatus, credits } = run;
  const took = startedAt && finishedAt ? duration(Date.parse(finishedAt) - Date.parse(startedAt)) : '';
  const trigger = Object.hasOwn(triggerKinds, triggerKind) ? triggerKinds[triggerKind] : '';
  return html`<article class="automations-row">
    <span class="qz-tag is-${status}">${chips[status] ?? status}</span>
    <div class="qz-grow">
      <p>${joined(moment(createdAt), trigger, took, creditsText(credits))}</p>
      ${boardId ? html`<button class="qz-link" @click=${() => controller.openBoard(run)}>${boardTitle}</button>` : nothing}
      ${reason ? html`<p class="qz-quiet">${reason}</p>` : nothing}${thenStatus && automation.then ? sent(controller, automation, run) : nothing}
    </div>
  </article>`;
}

/** The last step, and the button that does it where that is the user's to say. */
function sent(controller: Controller, automation: KeptAutomation, run: AutomationRun): TemplateResult {
  const { thenStatus = 'waiting', thenReason, thenRef } = run;
  const phrase = withCapitalFirst(thenPhrase(automation, controller.catalogue));
  const state = (sendStates[thenStatus] ?? thenStatus).toLowerCase();
  const link = thenRef?.startsWith('https://')
    ? html` · <a class="qz-link" href=${thenRef} target="_blank" rel="noopener noreferrer">See it</a>`
    : nothing;
  const button = html`<button class="qz-btn" @click=${() => sendRun(controller, automation, run)}>${thenStatus === 'failed' ? 'Try again' : phrase}</button>`;
  return html`<p class="qz-quiet">${phrase}: ${state}${thenStatus === 'failed' && thenReason ? `, ${thenReason}` : ''}${link}</p>
    ${thenStatus === 'waiting' || thenStatus === 'failed' ? button : nothing}`;
}
