import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { StepRow } from './Conversation.ts';

/** A step of the assistant on the way to its answer, with the time that it took. */
export function stepRow({ stepId, label, detail, iconUrl, ok, isRunning, elapsedMs, summary }: StepRow): TemplateResult {
  const look = isRunning ? 'is-busy' : ok === false ? 'qzVekaStepFailed' : 'qzVekaStepDone';
  const mark = isRunning ? html`<i class="qz-spinner"></i>` : icon(ok === false ? 'alert-circle' : 'check');
  const picture = typeof iconUrl === 'string' && /^(?:https:\/\/|images\/)[\w/.-]+$/.test(iconUrl) ? iconUrl : '';
  return html`<div class="qz-step ${look}" data-stepid=${stepIdOf(stepId)} title=${summary || nothing}>
    ${mark}${picture ? html`<img src=${picture} alt="" />` : nothing}
    <span class="qz-grow qz-clip">${label || 'Working'}${detail ? html` <span class="qz-quiet">${detail}</span>` : nothing}</span>
    ${elapsedMs === undefined ? nothing : html`<time class="qz-quiet">${(elapsedMs / 1000).toFixed(1)}s</time>`}
  </div>`;
}

/** The id of a step as the rows of the page have it. */
export const stepIdOf = (stepId: string): string => stepId.replace(/[^\w-]/g, '_');
