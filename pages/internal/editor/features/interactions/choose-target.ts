/*
 * Lets the user choose one component or group, either in a dialog with the layers of the loaded
 * pages or by a click on the canvas. The dialog closes with the chosen owner, with nothing, or
 * with "pick", and the last of these starts the choice on the canvas.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { layerId, layersOf } from '../../components/base/layers.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { TreeChoice } from '../../window/TreeChoice.ts';

/** Asks for a component or a group, from the tree of layers or on the canvas. */
export async function chooseTarget(editor: EditorController, title: string, present: Owner | null): Promise<Owner | undefined> {
  const layers = new TreeChoice('Components', editor.loadedPages.flatMap(layersOf), present ? layerId(present) : '');
  const answer = await openDialog<Owner | 'pick'>({
    title,
    width: 440,
    body: (dialog) =>
      layers.content(
        'Search components',
        pickButton(() => dialog.close('pick')),
      ),
    // Saving without a choice shows the alert and leaves the dialog open.
    footer: (dialog) => {
      const save = () => (layers.chosen ? dialog.close(layers.chosen.owner) : alert('No comp selected'));
      return html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${save}>Save</button>`;
    },
  });
  if (answer !== 'pick') return answer;
  // Callers test for undefined to notice a cancelled choice, so a null is turned into it.
  return (await editor.pickComponent('selectcomporgroup', 'Pick a component or a group')) ?? undefined;
}

export const pickButton = (press: () => void): TemplateResult =>
  html`<button class="qz-btn is-large" @click=${press}>${icon('focus-2')} Pick on page</button>`;
