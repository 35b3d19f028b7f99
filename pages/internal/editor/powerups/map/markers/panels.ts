/*
 * Offers the controls of the marker map, as rows for the settings panel and as buttons for the
 * toolbar. Both add the shared display controls and lead to the same form and the same `clearAll`.
 * Adding concerns the first component only, while clearing and the display controls act on all of
 * them.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { Settings } from '#editor/components/base/Settings.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { PowerUpPanel, PowerUpToolbar } from '../../base/PowerUpToolbar.ts';
import { displayRows, displayTools } from '../panels.ts';
import { openMarkerForm } from './marker-form.ts';
import type { QZ_Maps_ID } from './QZ_Maps_ID.ts';

async function clearAll(panel: Settings<QZ_Maps_ID>): Promise<void> {
  // Taken before the question is asked, so the answer applies to these components even if the
  // panel is given others meanwhile. All are cleared within one `edit`.
  const { components } = panel;
  if (!(await confirm('Clear all markers ?', { action: 'OK', danger: true }))) return;
  QZ_ChangeManager.edit(components, (map) => void map.change('clearmarkers'));
}

export class QZ_Maps_IDSettings extends PowerUpPanel<QZ_Maps_ID> {
  override controls() {
    const [first] = this.components;
    // Does nothing when the panel has no components.
    const add = ({ currentTarget }: Event) => first && openMarkerForm(first, currentTarget as HTMLElement);
    return [
      ...displayRows(this),
      html`<button class="qz-btn" aria-haspopup="dialog" @click=${add}>${icon('map-pin')}Add marker</button>`,
      html`<button class="qz-btn" @click=${() => clearAll(this)}>${icon('trash')}Clear all</button>`,
    ];
  }
}

const examples = ['A week in Portugal by train', 'Our suppliers in Europe', 'Towns with famous universities', 'Capitals of South America'];

export class QZ_Maps_IDQuickSettings extends PowerUpToolbar<QZ_Maps_ID> {
  protected override readonly examples = examples;

  override controls() {
    const [first] = this.components;
    // Without a component `first` is undefined, and that takes the place of the button.
    return [
      first && toolButton('Add marker', 'plus', ({ currentTarget }) => openMarkerForm(first, currentTarget as HTMLElement)),
      ...displayTools(this),
      toolButton('Clear all markers', 'eraser', () => void clearAll(this)),
    ];
  }
}
