import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { rows } from '#common/templates.ts';
import { searchField } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { KeptAutomation } from '#contract/automations/calls.ts';
import { fixOf } from '#contract/automations/remarks.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import { sentenceText } from '#contract/automations/sentence.ts';
import { thenPhrase } from '#contract/automations/wordings.ts';
import { withCapitalFirst } from '#contract/automations/words.ts';
import { matchesSearch } from '#contract/search.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';
import { deleteAutomation, duplicateAutomation, runAutomation, sendRun, toggleCard } from '../automation-actions.ts';
import type { QZ_AutomationsController as Controller } from '../QZ_AutomationsController.ts';
import { galleryView } from './gallery.ts';
import { runCard } from './run-card.ts';
import { sourcePicture, stateOf } from './texts.ts';

export function listView(controller: Controller): TemplateResult {
  const { gone, ofBoard, tab, gallery } = controller;
  // The counts of the tabs come with it, and a change of the tab needs no wait.
  if (!ofBoard) gallery.follow();
  const isMine = ofBoard !== null || tab === 'mine';
  return html`${gone ? html`<p class="qz-message is-warning" role="status">${icon('alert-circle')}${gone}</p>` : nothing}
    ${ofBoard ? boardHead(controller) : tabRow(controller)}${isMine ? mine(controller) : galleryView(controller)}`;
}

function tabRow(controller: Controller): TemplateResult {
  const { automations, gallery, tab, query } = controller;
  const { counts } = gallery.page ?? {};
  const button = (name: 'mine' | 'quazel' | 'team', label: string, count: number | undefined) =>
    html`<button aria-pressed=${tab === name} @click=${() => controller.showTab(name)}>${label}${count === undefined ? nothing : html`<span class="qz-count">${count}</span>`}</button>`;
  const isMine = tab === 'mine';
  const search = (text: string) => {
    if (isMine) controller.query = text;
    else gallery.query = text;
    controller.redraw();
  };
  return html`<div class="automations-tabs">
    <div class="qz-seg" role="group" aria-label="Lists">
      ${automations.length > 0 ? button('mine', 'My automations', automations.length) : nothing}
      ${button('quazel', 'Public templates', counts?.quazel)}${button('team', 'Team templates', counts?.team)}
    </div>
    ${searchField(isMine ? 'Search your automations' : 'Search templates', { value: isMine ? query : gallery.query, write: search })}
  </div>`;
}

function boardHead(controller: Controller): TemplateResult {
  const count = listed(controller).length;
  return html`<div class="automations-tabs">
      <h3 class="qz-heading qz-grow">My automations <span class="qz-count">${count}</span></h3>
      <button class="qz-link" @click=${() => controller.showTab('mine')}>Show all automations</button>
    </div>
    <p class="qz-quiet">Automations that add to this board or keep one of its frames up to date.</p>
    ${count === 0 ? html`<p>Nothing adds to this board yet. Use New automation for this board to start one.</p>` : nothing}`;
}

/** The user's automations, or of them those that change the open board. */
const listed = ({ automations, ofBoard }: Controller) => automations.filter((each) => !ofBoard || each.in?.boardId === ofBoard.id);

const filters: Readonly<Record<string, { readonly label: string; has(automation: KeptAutomation): boolean }>> = {
  all: { label: 'All', has: () => true },
  on: { label: 'On', has: ({ active }) => active },
  off: { label: 'Off', has: ({ active, pausedReason }) => !active && !pausedReason },
  needs: { label: 'Needs you', has: (automation) => needOf(automation) !== undefined },
};

function mine(controller: Controller): TemplateResult {
  const { query, filter, ofBoard, catalogue } = controller;
  const all = listed(controller);
  const chip = ([name, { label, has }]: [string, (typeof filters)[string]]) => {
    const press = () => {
      controller.filter = name;
      controller.redraw();
    };
    return html`<button aria-pressed=${filter === name} @click=${press}>${label}<span class="qz-count">${all.filter(has).length}</span></button>`;
  };
  const says = (each: KeptAutomation) => `${each.name} ${sentenceText(each, catalogue)}`;
  // The list of a board has neither chips nor a search.
  const found = ofBoard ? all : all.filter((each) => filters[filter]?.has(each) && matchesSearch(says(each), query));
  const none = all.length > 0 ? 'No automation is like that.' : 'You have no automations yet.';
  return html`${all.length > 0 && !ofBoard ? html`<div class="qz-seg automations-chips" role="group" aria-label="Show">${Object.entries(filters).map(chip)}</div>` : nothing}
    ${all.flatMap((each) => need(controller, each) ?? [])}
    <div class="automations-rows">${rows(found, (each) => row(controller, each))}</div>
    ${found.length === 0 && !ofBoard ? html`<p class="qz-quiet">${none}</p>` : nothing}`;
}

/** A run whose last step waits or has failed, or the reason of a pause. */
function needOf({ active, runs, then, pausedReason }: KeptAutomation): AutomationRun | string | undefined {
  const sending = runs.find(({ thenStatus }) => thenStatus === 'waiting') ?? (runs[0]?.thenStatus === 'failed' ? runs[0] : undefined);
  return (then && sending) ?? (active ? undefined : pausedReason);
}

/** What the user alone can do. */
function need(controller: Controller, automation: KeptAutomation): TemplateResult | undefined {
  const what = needOf(automation);
  if (what === undefined) return undefined;
  const phrase = withCapitalFirst(thenPhrase(automation, controller.catalogue));
  const fix = typeof what === 'string' ? fixOf(what, controller.catalogue) : undefined;
  const [text, label, press] =
    typeof what === 'string'
      ? fix
        ? [what, fix.label, () => controller.apps.open(fix.app.id, true)]
        : [what, 'Open', () => controller.building.mend(automation)]
      : what.thenStatus === 'waiting'
        ? [`${what.boardTitle ?? 'A board'} is made, and waits for your tap.`, phrase, () => sendRun(controller, automation, what)]
        : [`It was not sent: ${what.thenReason ?? ''}`, 'Try again', () => sendRun(controller, automation, what)];
  return html`<div class="qz-message is-warning automations-need">
    ${icon('alert-circle')}<span class="qz-grow"><b>${automation.name}</b><br />${text}</span><button class="qz-btn" @click=${press}>${label}</button>
  </div>`;
}

function row(controller: Controller, automation: KeptAutomation): TemplateResult {
  const { catalogue, followed, notes, fresh } = controller;
  const { id, name, when, then, runs } = automation;
  const shown = followed.of(id);
  const { text, tone, fact } = stateOf(automation, shown !== undefined && !shown.ended);
  const [last] = runs;
  const open = ({ target }: Event) =>
    (target as Element).closest('button, label, .automations-run') || controller.building.edit(automation);
  return html`<article class="automations-row ${fresh === id ? 'is-fresh' : ''}" @click=${open}>
    <span class="automations-apps">${sourcePicture(automation, catalogue)}${then ? [icon('arrow-right'), appPicture(then.app)] : nothing}</span>
    <div class="qz-grow">
      <button class="automations-name" @click=${() => controller.building.edit(automation)}>${name}</button>
      <p class="qz-quiet">${sentenceText(automation, catalogue)}</p>
      <p class="automations-state"><i class="automations-dot is-${tone || 'off'}"></i>${text}${fact ? html`<span class="qz-quiet">${fact}</span>` : nothing}</p>
      ${last?.status === 'failed' && !shown ? html`<p class="qz-error">${last.reason}</p>` : nothing}
      ${notes.has(id) ? html`<p class="qz-error" role="alert">${notes.get(id)}</p>` : nothing}
      ${shown ? runCard(controller, automation, shown) : nothing}
    </div>
    ${when?.kind === 'manual' ? html`<button class="qz-btn" ?disabled=${shown !== undefined && !shown.ended} @click=${() => runAutomation(controller, automation)}>${icon('player-play')}Run</button>` : nothing}
    ${onSwitch(controller, automation)}
    <button class="qz-tool" aria-label="More for ${name}" aria-haspopup="menu" @click=${(event: Event) => openMore(controller, automation, event)}>${icon('dots')}</button>
  </article>`;
}

function onSwitch(controller: Controller, { id, name, active }: KeptAutomation): TemplateResult {
  const turn = ({ currentTarget }: Event) => toggleCard(controller, id, (currentTarget as HTMLInputElement).checked);
  const label = `${active ? 'Turn off' : 'Turn on'} ${name}`;
  return html`<label class="qz-check" title=${label}><input type="checkbox" role="switch" aria-label=${label} .checked=${live(active)} @change=${turn} /></label>`;
}

function openMore(controller: Controller, automation: KeptAutomation, { currentTarget }: Event): void {
  openMenu(currentTarget as HTMLElement, [
    { label: 'History', icon: 'history', run: () => controller.showHistory(automation.id) },
    { label: 'Duplicate', icon: 'copy', run: () => duplicateAutomation(controller, automation.id) },
    'line',
    { label: 'Delete automation', icon: 'trash', danger: true, run: () => deleteAutomation(controller, automation) },
  ]);
}
