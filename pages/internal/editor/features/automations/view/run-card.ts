import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { progressBar } from '#common/widgets/progress.ts';
import type { KeptAutomation } from '#contract/automations/calls.ts';
import { fixOf } from '#contract/automations/remarks.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import { durationOf, endedSteps, type RunView, runText, runView } from '#contract/automations/runs.ts';
import { runAgain, sendRun } from '../automation-actions.ts';
import type { ShownRun } from '../FollowedRuns.ts';
import type { QZ_AutomationsController as Controller } from '../QZ_AutomationsController.ts';
import { creditsText, duration, joined } from './texts.ts';

/** A run as it goes on, and then how it went. */
export const runCard = (controller: Controller, automation: KeptAutomation, { watched, ended }: ShownRun): TemplateResult =>
  ended ? endCard(controller, automation, ended, watched) : liveCard(controller, automation, watched);

function liveCard(controller: Controller, automation: KeptAutomation, watched: ShownRun['watched']): TemplateResult {
  const { label, share, time, steps, boardId } = runView(watched, controller.stepsOf(automation), Date.now());
  return html`<div class="automations-run" role="status" aria-label=${label}>
    <p class="qz-line"><i class="qz-spinner"></i><b class="qz-grow">${label}</b><span class="qz-count">${duration(time)}</span></p>
    ${progressBar(label, share / 100)}
    ${stepList(steps)}
    ${boardId ? html`<button class="qz-btn" @click=${() => controller.openBoard({ boardId })}>Open the board</button>` : nothing}
  </div>`;
}

const stepList = (steps: RunView['steps']): TemplateResult =>
  html`<ol>${steps.map(({ state, label, time }) => html`<li class="is-${state}">${state === 'done' ? icon('check') : html`<i></i>`}<span class="qz-grow">${label}</span>${time === undefined ? nothing : html`<span class="qz-count">${duration(time)}</span>`}</li>`)}</ol>`;

const titles = { done: 'Made it', skipped: 'Skipped', failed: 'Did not finish', queued: 'Waiting', running: 'Running' };

function endCard(controller: Controller, automation: KeptAutomation, run: AutomationRun, watched: ShownRun['watched']): TemplateResult {
  const { status, thenStatus, thenReason, reason, boardId, boardTitle = 'the board', credits } = run;
  const isUnsent = status === 'done' && thenStatus === 'failed';
  const isBad = status === 'failed' || isUnsent;
  const time = durationOf(run);
  const fix = isBad ? fixOf((isUnsent ? thenReason : reason) ?? '', controller.catalogue) : undefined;
  const text =
    status === 'done' && !isUnsent && thenStatus !== 'waiting'
      ? ''
      : (isUnsent ? thenReason : reason) || runText(run, automation, controller.catalogue);
  return html`<div class="automations-run ${isBad ? 'is-danger' : status === 'done' ? 'is-success' : ''}" role="status">
    <p class="qz-line"><b class="qz-grow">${isUnsent ? 'Made it, but not sent' : titles[status]}</b><span class="qz-count">${joined(time === undefined ? '' : duration(time), creditsText(credits))}</span></p>
    ${text ? html`<p>${text}</p>` : nothing}
    ${status === 'done' ? stepList(endedSteps(controller.stepsOf(automation), watched, run)) : nothing}
    <p class="qz-line">
      ${fix ? html`<button class="qz-btn" @click=${() => controller.apps.open(fix.app.id, true)}>${fix.label}</button>` : nothing}
      ${fix || status === 'done' ? nothing : html`<button class="qz-btn" @click=${() => runAgain(controller, automation)}>Run again</button>`}
      ${isUnsent && !fix ? html`<button class="qz-btn" @click=${() => sendRun(controller, automation, run)}>Try again</button>` : nothing}
      ${boardId && status !== 'skipped' ? html`<button class="qz-btn" @click=${() => controller.openBoard(run)}>${isBad ? 'Open the board' : `Open ${boardTitle}`}</button>` : nothing}
    </p>
  </div>`;
}
