/*
 * Reads a list of colours from an answer, shows them as buttons and gives a pressed one to the
 * selection. Reading brings short hex colours to full length and drops what the browser does not
 * know as a colour, so the view and the styling get only usable values.
 */
import { html } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { alert } from '#common/widgets/questions.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { assignStyles } from '../../canvas/edit/styling.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { ToolPanels } from './ToolPanels.ts';

/** "#ABC" as "#AABBCC"; any other text stays. */
export const convertToFullHex = (hex: string): string =>
  /^#?[\dA-F]{3}$/i.test(hex) ? `#${hex.replace('#', '').replaceAll(/./g, '$&$&')}` : hex;

/** The selection takes it as its fill, or what has none as the colour of its words or its line. */
export function applyAIColor(editor: EditorController, color: string): void {
  const selected = editor.getSelectedComponents();
  // The edit below then runs over an empty list and changes nothing.
  if (selected.length === 0) display_ActionIndicator('Select what should have this colour');
  QZ_ChangeManager.edit(selected, (component) => {
    const has = (name: string) => name in component.defaults;
    // The defaults of a component tell which styles it has. A fill wins over the words, and the
    // line is what remains; a component with only fillColor is still given fillColors.
    const name = has('fillColors') || has('fillColor') ? 'fillColors' : has('fontColor') ? 'fontColor' : 'borderColor';
    assignStyles(component, { [name]: color });
  });
}

export const colorList = {
  read({ data }: AIAnswer): unknown {
    try {
      // Text that is no JSON and an answer without colours both end in the catch.
      const { colors } = JSON.parse(String(data?.generatedcolors)) as { colors: string[] };
      // The order matters: "abc" is no colour to CSS, but passes as "#aabbcc" once converted.
      return colors.map(convertToFullHex).filter((color) => CSS.supports('color', color));
    } catch {
      void alert('Error occurred. Try again.');
      return undefined;
    }
  },

  view(colors: readonly string[], panels: ToolPanels): unknown {
    const item = (color: string) => html`<li>
      <button class="ai-tool-color" style="--color: ${color}" aria-label="Give ${color} to the selection" @click=${() => applyAIColor(panels.editor, color)}></button>
      <span class="qz-grow">${color}</span>
      ${toolButton(`Copy ${color}`, 'copy', () => copyText(color, `${color} copied`))}
      ${toolButton(`Give ${color} to the selection`, 'paint', () => applyAIColor(panels.editor, color))}
    </li>`;
    // Dropping the result and redrawing takes this list away; what was already coloured stays.
    const again = () => {
      panels.stateOf('generate_colors').result = undefined;
      panels.editor.redraw();
    };
    return html`<ul class="ai-tool-colors" aria-label="Colours">${colors.map(item)}</ul>
      <button class="qz-btn" @click=${again}>Other colours</button>`;
  },
};
