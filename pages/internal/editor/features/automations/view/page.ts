import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { QZ_AutomationsController as Controller } from '../QZ_AutomationsController.ts';
import { appsView } from './apps.ts';
import { builderView } from './builder.ts';
import { historyView } from './history.ts';
import { listView } from './list.ts';
import { startView } from './start.ts';

const views = { list: listView, start: startView, builder: builderView, history: historyView, apps: appsView };

/** The page of the automations, over the board. */
export function automationsPage(controller: Controller): TemplateResult {
  const { view, list, loadError } = controller;
  return html`<section id="qzAutomations" class="automations" aria-label="Automations" tabindex="-1">
    <div class="qz-scroll automations-scroll"><div class="qz-content">
      ${view === 'list' || view === 'history' ? head(controller) : nothing}
      ${loadError ? html`<p class="qz-message is-danger" role="alert">${loadError}<button class="qz-btn" @click=${() => controller.retry()}>Try again</button></p>` : nothing}
      ${list ? views[view](controller) : loadError ? nothing : placeholder}
    </div></div>
  </section>`;
}

function head(controller: Controller): TemplateResult {
  const { view } = controller;
  const buttons =
    view === 'list'
      ? html`<button class="qz-btn is-large is-main" @click=${() => (controller.ofBoard ? controller.building.startBlank(true) : controller.openStart())}>${icon('plus')}New automation${controller.ofBoard ? ' for this board' : ''}</button>`
      : html`<button class="qz-btn is-large" @click=${() => controller.showTab('mine')}>${icon('arrow-left')}All automations</button>`;
  return html`<header class="automations-head">
    <span class="qz-cover is-large">${icon('bolt', 'large')}</span>
    <div class="qz-grow"><h2 class="qz-title">Automations</h2><p class="qz-quiet">Boards that make themselves from your apps, and can send what they make.</p></div>
    ${appsButton(controller)}${buttons}${closeButton(controller)}
  </header>`;
}

/** A dot tells of an app that wants the user. */
const appsButton = ({ apps }: Controller): TemplateResult =>
  html`<button class="qz-btn is-large is-plain" @click=${() => apps.open()}>${icon('plug')}Apps${apps.needsUser ? html`<i class="automations-dot is-warn" role="img" aria-label="One waits for you to sign in"></i>` : nothing}</button>`;

export const closeButton = (controller: Controller): TemplateResult => toolButton('Close', 'x', () => controller.close());

/** Shaped like the list. */
const placeholder = html`<div class="automations-waiting" role="status" aria-label="Loading">
  <i class="is-bar"></i>
  <div class="qz-line"><i></i><i></i><i></i><i></i></div>
  <div class="automations-cards"><i class="is-card"></i><i class="is-card"></i><i class="is-card"></i></div>
</div>`;
