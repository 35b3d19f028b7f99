/*
 * Turns the state of the simulator component into its markup. `drawSimulator` chooses between the
 * running simulation and the offers, and adds the problem or the busy line beneath. A running
 * simulation is laid out as a header with the player, a grid of cards and the controls, for which
 * the component itself serves as the `Turning`. Clicks go back to the component's methods; nothing
 * is kept here.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { toggleButton } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { viewSpan } from '#contract/powerups/simulator/cards.ts';
import type { SimulationView } from '#contract/powerups/simulator/model.ts';
import type { Simulation } from '#contract/powerups/simulator.ts';
import { cardKinds } from './cards.ts';
import { drawControls } from './controls.ts';
import { cardRows, columnsOf, controlsAt } from './layout.ts';
import { offers } from './models/offers.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';
import type { ShownSimulation } from './values.ts';

/** One of four: the offer of a first model, the wait for one, what is wrong with it, or the simulation. */
export function drawSimulator(simulator: QZ_DataSimulator_ID, { spec, settings }: Simulation): TemplateResult {
  const { trial, generating: _, busy, isReadonly } = simulator;
  const { shown, problem } = trial;
  // Offers are for someone who can edit and has no model yet; a reader without one gets none.
  const isEmpty = !spec && !isReadonly;
  // `shown` is tested first, so a simulation stays in view while a new one is awaited or when a
  // problem is reported. A problem is held back as long as the component is busy.
  return html`<div class="simulator" data-theme=${settings.theme === 'dark' ? 'dark' : 'light'}>
    ${shown ? drawRunning(simulator, shown) : busy ? nothing : isEmpty ? drawOffers(simulator) : nothing}
    ${problem && !busy ? html`<div class="sim-error" role="alert">${icon('alert-triangle')}<p>${problem}</p></div>` : nothing}
    ${busy ? html`<div class="sim-busy">${busyLine(busy)}</div>` : nothing}
  </div>`;
}

/**
 * Each offer's `load` is handed on uncalled; `begin` receives it only when the button is clicked.
 */
function drawOffers(simulator: QZ_DataSimulator_ID): TemplateResult {
  return html`<div class="sim-offers">
    <h2>What would you like to simulate?</h2>
    <p>Begin with a model that runs, and turn its knobs.</p>
    <div>
      ${offers.map(
        ({ title, says, icon: name, load }) =>
          html`<button class="sim-offer" @click=${() => void simulator.begin(load)}>${icon(name, 'large')}<b>${title}</b><span>${says}</span></button>`,
      )}
    </div>
    ${offersAI() ? html`<button class="qz-btn" @click=${() => simulator.openAIMenu()}>${icon('sparkles')}Describe your own</button>` : nothing}
  </div>`;
}

function drawRunning(simulator: QZ_DataSimulator_ID, shown: ShownSimulation): TemplateResult {
  const { spec, step } = shown;
  const { trial, player, isPicture } = simulator;
  // Counted once and used for the grid, its rows and the span of each card, which must agree or
  // the cards would not fit the rows reserved for them.
  const columns = columnsOf(spec);
  // Zero can be a pinned value only if the test is against `undefined`, as here; the label below
  // merely asks whether `pinned` is truthy.
  const pin = { value: trial.pinned !== undefined, write: () => simulator.togglePin() };
  return html`<div class="sim-main is-${controlsAt(spec)}">
    <section class="sim-views">
      <header>
        ${player.draw(step, spec.time.steps, spec.time.unit)}
        ${isPicture ? nothing : toggleButton(trial.pinned ? 'Unpin this scenario' : 'Pin this scenario to compare', pin, 'pin')}
      </header>
      <div class="sim-scroll qz-scroll">
        ${spec.description ? html`<p class="sim-description">${spec.description}</p>` : nothing}
        <div class="sim-grid" style="--columns: ${columns}; grid-template-rows: ${cardRows(spec.views, columns)}">
          ${spec.views.map((view, index) => drawCard(simulator, view, index, shown, columns))}
        </div>
      </div>
    </section>
    ${drawControls(spec.parameters, simulator)}
  </div>`;
}

function drawCard(
  simulator: QZ_DataSimulator_ID,
  view: SimulationView,
  index: number,
  shown: ShownSimulation,
  columns: number,
): TemplateResult {
  // `hasOwn` keeps a type such as "constructor" from finding something inherited by the object.
  const draw = Object.hasOwn(cardKinds, view.type) ? cardKinds[view.type] : undefined;
  // Kinds found in the table are drawn from the view and the run alone. The others go through
  // `simulator.cards` with their index, the same index by which `report` later asks for the card,
  // so both must count along `spec.views`.
  return html`<article class="sim-card ${draw ? '' : 'is-drawing'}" style="grid-column: span ${viewSpan(view, columns)}">
    ${view.title ? html`<h3 class="qz-clip">${view.title}</h3>` : nothing}
    ${draw ? draw(view, shown) : simulator.cards.draw(view, index, shown)}
  </article>`;
}
