import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import type { ToolState } from './AITool.ts';
import type { ToolPanels } from './ToolPanels.ts';

/** The value of each chip: how a model for pictures is told. */
const styles: Readonly<Record<string, string>> = {
  Photo: 'photographic',
  Illustration: 'flat illustration',
  Drawing: 'pencil drawing',
  Watercolour: 'watercolour',
  Comic: 'comic',
  '3D': '3D render',
  Pixels: 'pixel art',
  Isometric: 'isometric',
};

/** The buttons for the styles of a picture, of which one or none is chosen: a second press takes it back. */
export function pictureStyles(state: ToolState, editor: EditorController): unknown {
  const chip = ([name, style]: [string, string]) => {
    const press = () => {
      state.style = state.style === style ? '' : style;
      editor.redraw();
    };
    return html`<button class="qz-btn" aria-pressed=${state.style === style} @click=${press}>${name}</button>`;
  };
  return html`<div class="ai-tool-chips" role="group" aria-label="Style">${Object.entries(styles).map(chip)}</div>`;
}

export const pictureResult = {
  read: ({ data }: AIAnswer): unknown => data?.generatedimage,

  view(address: string, panels: ToolPanels): unknown {
    const state = panels.stateOf('generate_image');
    const add = async () => {
      // The library shows how far it is, and a picture that it does not take comes back.
      again();
      const tools = await loadAITools(panels.editor);
      tools.tempimage = address;
      const isStored = await tools.applyImage().catch(tellProblem);
      if (isStored || state.job) return;
      state.result ??= address;
      panels.editor.redraw();
    };
    const again = () => {
      state.result = undefined;
      panels.editor.redraw();
    };
    return html`<img class="ai-tool-picture" src=${address} alt=${state.prompt} />
      <div class="qz-line">
        <button class="qz-btn is-main" @click=${add}>${icon('library-photo')}Add to images</button>
        <button class="qz-btn" @click=${again}>New picture</button>
      </div>`;
  },
};
