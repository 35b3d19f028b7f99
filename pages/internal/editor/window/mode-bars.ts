import { html, nothing } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { leaveControl } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { FeatureMode } from '../features/Feature.ts';

/** The mode switch in the middle of the top bar: editing, or viewing, and the modes of the features. */
export function modeSwitch(editor: EditorController): unknown {
  const { modes, EDITOR } = editor;
  if (modes.length === 0 || !editor.projectObj) return nothing;
  const current = modes.find((mode) => mode.isOn(editor));
  const button = (title: string, name: IconName, mode?: FeatureMode) => {
    const press = ({ currentTarget }: Event) => {
      leaveControl(currentTarget);
      void editor.switchMode(mode);
    };
    const count = mode?.count?.(editor);
    return html`<button id=${mode?.id ?? nothing} title=${title} aria-pressed=${mode === current} aria-description=${count || nothing} @click=${press}>
      ${icon(name)}${title}${count ? html`<span class="qz-tag" aria-hidden="true">${count}</span>` : nothing}
    </button>`;
  };
  return html`<div class="qz-seg editor-modes" role="group" aria-label="Mode">
    ${EDITOR ? button('Edit', 'pointer') : button('View', 'eye')}${modes.map((mode) => button(mode.title, mode.icon, mode))}
  </div>`;
}

/** The bar over the canvas in a mode: it says what a pick asks for, or what is being drawn beside the project, and has the way out. */
export function modeBar(editor: EditorController): unknown {
  const bar = (text: string, ...tools: unknown[]) =>
    html`<div class="qz-float editor-mode-bar"><span role="status">${text}</span>${tools}</div>`;
  const cancel = (leave: () => unknown) => html`<button class="qz-btn" @click=${leave}>Cancel</button>`;
  const endPick = () => editor.disableSelectMode();
  if (editor.pick) {
    const { prompt, tools } = editor.pick;
    return bar(prompt, tools?.(), editor.DOCMODE_SELECT ? cancel(endPick) : toolButton('Close', 'x', endPick));
  }
  if (!qz_main.SUGGESTMODE) return nothing;
  if (!editor.EDITCOMPMODE) return bar('Suggesting a design', editor.partsAt('modeBar'));
  const endEditing = async () => (await editor.mayDropAside()) && editor.closeEditCompMode();
  return bar('Editing a saved component', cancel(endEditing), editor.partsAt('modeBar'));
}
