/*
 * Builds the settings panel and the quick toolbar of region maps, with the popovers for adding
 * regions and for picking a palette. Panel and toolbar open the same adding form, which hands its
 * text to the first component and shows the problem that comes back, if there is one. Palette and
 * clearing go through an edit of the components instead.
 */
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { RAMPS } from '#contract/powerups/region-colors.ts';
import { colorRow } from '#editor/components/base/kind.ts';
import type { Settings } from '#editor/components/base/Settings.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { documentColor, PowerUpPanel, PowerUpToolbar } from '../../base/PowerUpToolbar.ts';
import { displayRows, displayTools } from '../panels.ts';
import type { QZ_MapRegions_ID } from './QZ_MapRegions_ID.ts';

const levels = { country: 'Countries', region: 'Regions', state: 'States and provinces' };

/** Takes one region in each line, as they come from a spreadsheet. */
function openAdding(map: QZ_MapRegions_ID, anchor: HTMLElement): void {
  if (map.isReadonly) return;
  const element = popoverElement('Add regions', 'region-form');
  // Shared by add and draw: while a request runs, the button is disabled and a further submit is
  // ignored.
  let isBusy = false;
  const add = async (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    const text = element.querySelector('textarea')?.value ?? '';
    if (isBusy) return;
    if (!text.trim()) return alert('Enter at least one region (one per line).');
    isBusy = true;
    draw();
    // A problem leaves the popover open with the text still in its field, to be corrected and sent
    // again; only an empty answer closes it.
    const problem = await map.addRegions(text, element.querySelector('select')?.value ?? 'country');
    isBusy = false;
    draw();
    if (problem) await alert(problem);
    else closePopover(anchor);
  };
  // Lit updates the same element in place and the textarea has no bound value, so what was typed
  // outlasts the redraws around a request.
  const draw = () =>
    render(
      html`<form @submit=${add} @focusin=${restShortcuts} @focusout=${wakeShortcuts}>
        <label class="qz-label"
          >One region per line, with a value after a comma<textarea class="qz-field qz-scroll" rows="7" placeholder="France, 12" autofocus></textarea>
        </label>
        <footer class="qz-line">
          <select class="qz-select qz-grow" aria-label="Level">
            ${Object.entries(levels).map(([level, label]) => html`<option value=${level} ?selected=${level === map.document?.level}>${label}</option>`)}
          </select>
          <button class="qz-btn is-main" ?disabled=${isBusy}>${isBusy ? 'Searching…' : 'Add'}</button>
        </footer>
      </form>`,
      element,
    );
  draw();
  openPopover(anchor, element, { outlastsQuestions: true });
}

const shade = (panel: Settings<QZ_MapRegions_ID>, color: string) => panel.edit((map) => void map.change('palettechange', { color }));

/**
 * The pressed state follows the first component alone, while a click goes through the edit of the
 * panel.
 */
const palettes = (panel: Settings<QZ_MapRegions_ID>) =>
  html`<div class="map-palettes is-wide" role="group" aria-label="Palette">
    ${Object.entries(RAMPS).map(
      ([name, shades]) =>
        html`<button
          aria-label=${name}
          data-tooltip
          aria-pressed=${panel.components[0]?.document?.paletteColor === name}
          style="background: linear-gradient(to right, ${shades.join()})"
          @click=${() => shade(panel, name)}
        ></button>`,
    )}
  </div>`;

function openPalettes(panel: Settings<QZ_MapRegions_ID>, anchor: HTMLElement): void {
  const element = popoverElement('Palette', 'region-form');
  render(palettes(panel), element);
  // The click bubbles up from a palette button after the button's own handler has run, so the
  // colour is set before the popover closes. A click between the buttons closes it too.
  element.addEventListener('click', () => closePopover(anchor));
  openPopover(anchor, element);
}

async function clearAll(panel: Settings<QZ_MapRegions_ID>): Promise<void> {
  // Taken before the question, so that clearing applies to the components it was asked for, even
  // if the panel holds another list by the time of the answer.
  const { components } = panel;
  if (!(await confirm('Clear all regions ?', { action: 'OK', danger: true }))) return;
  QZ_ChangeManager.edit(components, (map) => void map.change('clearregions'));
}

export class QZ_MapRegions_IDSettings extends PowerUpPanel<QZ_MapRegions_ID> {
  override controls() {
    const [first] = this.components;
    // paletteColor holds either the name of a ramp or a colour that starts with '#'. The colour
    // row can show only the latter, so a ramp name appears there as #3b82f6. Both kinds are
    // written by the same change.
    const base = documentColor(
      this,
      (map) => (map.document?.paletteColor.startsWith('#') ? map.document.paletteColor : '#3b82f6'),
      (map, color) => map.change('palettechange', { color }),
    );
    // Without a component the button stays in the panel, but a click does nothing.
    const add = ({ currentTarget }: Event) => first && openAdding(first, currentTarget as HTMLElement);
    return [
      ...displayRows(this),
      palettes(this),
      colorRow('Shades of', base),
      html`<button class="qz-btn" aria-haspopup="dialog" @click=${add}>${icon('plus')}Add regions</button>`,
      html`<button class="qz-btn" @click=${() => clearAll(this)}>${icon('trash')}Clear all</button>`,
    ];
  }
}

const examples = [
  'Population of the countries of South America',
  'Which team sells in which state of the USA',
  'Renewable electricity in Europe',
  'Official languages in Africa',
];

export class QZ_MapRegions_IDQuickSettings extends PowerUpToolbar<QZ_MapRegions_ID> {
  protected override readonly examples = examples;

  override controls() {
    const [first] = this.components;
    return [
      first && toolButton('Add regions', 'plus', ({ currentTarget }) => openAdding(first, currentTarget as HTMLElement)),
      toolButton('Palette', 'color-swatch', ({ currentTarget }) => openPalettes(this, currentTarget as HTMLElement)),
      ...displayTools(this),
    ];
  }
}
