/*
 * Turns a generated answer into a block of HTML that the user first sees in a frame and then puts
 * on the page. The answer is stripped and sanitised into one record whose sizes start at 0; once
 * the frame is filled, measuring it writes the sizes back into that same record. Adding reads
 * markup and sizes from the record, so it depends on the preview having been measured for the
 * size. A selected block that is not locked is overwritten, and otherwise a new component is made
 * where there is room.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { sanitizeHTML, sanitizeHTMLTags } from '#common/utils/sanitise.ts';
import { slider } from '#common/widgets/controls.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { blockFrame, fillBlockFrame, storedText } from '../../components/web/block-frame.ts';
import type { QZ_BYOC } from '../../components/web/QZ_BYOC.ts';
import { roomFor } from '../../generating/place-freely.ts';
import { isLocked, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { ToolState } from './AITool.ts';
import type { ToolPanels } from './ToolPanels.ts';

interface Written {
  readonly markup: string;
  /** The width of the preview; 0 until that is drawn. */
  width: number;
  height: number;
}

const ideas = ['Price list with three plans', 'Profile of a colleague', 'Questions and answers'];

/** How much text there is to be, and what one could ask for. */
export function blockOptions(state: ToolState, editor: EditorController): unknown {
  const suggest = (idea: string) => () => {
    state.prompt = idea;
    editor.redraw();
  };
  // Moving the slider only changes the state, whereas a suggestion also redraws because it
  // replaces the prompt.
  const write = (words: number) => {
    state.textLength = words;
  };
  const toText = (words: number) => `${words} words`;
  return html`<div class="ai-tool-chips">${ideas.map((idea) => html`<button class="qz-btn is-plain" @click=${suggest(idea)}>${idea}</button>`)}</div>
    ${slider('Text', { value: state.textLength, write }, { id: 'qz_gentext_rangeinput', min: 10, max: 200, step: 10, toText })}`;
}

/** The generated HTML of a block, which shows before anything of it is on the page. */
export const block = {
  /** What cannot be made harmless is not shown. */
  read({ data }: AIAnswer): Written {
    try {
      // Scripts have to go while they are still elements, before the sanitisers see the text. A
      // missing answer becomes empty markup instead of the word "undefined".
      return { markup: sanitizeHTMLTags(sanitizeHTML(withoutScripts(String(data?.generatedbyoc ?? '')))), width: 0, height: 0 };
    } catch (error) {
      // The error thrown below carries only words for the user, so the cause is kept here.
      console.error(error);
      throw new Error('This HTML could not be checked, so it is not shown. Try again.');
    }
  },

  view(written: Written, panels: ToolPanels): unknown {
    const { editor } = panels;
    const state = panels.stateOf('generate_block');
    const content = { markup: written.markup, hasUtilities: true, family: 'Inter' };
    const show = async ({ target }: Event) => {
      const frame = target as HTMLIFrameElement;
      // Measuring has to wait for the content, or it would find the sizes of an unfilled body.
      await fillBlockFrame(frame, content);
      measure(frame, written);
    };
    const again = () => {
      state.result = undefined;
      editor.redraw();
    };
    const add = async () => {
      // A false answer means that nothing was placed, so the preview stays for another try.
      if (await addAICodeToBYOC(editor, written)) again();
    };
    const [chosen] = editor.selectedItems;
    return html`<div class="ai-tool-block" id="qzBYOCGenerateWithAIPreviewFrame">${blockFrame(show)}</div>
      <div class="qz-line">
        <button class="qz-btn is-main" @click=${add}>${icon('plus')}${isBlock(chosen) ? 'Put into the block' : 'Add to the page'}</button>
        <button class="qz-btn" @click=${again}>Back</button>
      </div>`;
  },
};

/** The sanitisers would leave the code of a script as text. */
function withoutScripts(markup: string): string {
  // The parsed document is inert, so no script runs while it is searched. Only the body is given
  // back: what the parser moves into the head, such as a leading style element, is lost.
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  for (const element of body.querySelectorAll('script, iframe, frame, object, noscript')) element.remove();
  return body.innerHTML;
}

/**
 * A locked block counts as no block, so the markup then goes into a new component.
 */
const isBlock = (item: Owner | undefined): item is QZ_BYOC => item !== undefined && Object(item).NAME === 'QZ_BYOC' && !isLocked(item);

/** Measures what stands in the frame, which is no wider than its content. The frame then shows all of it. */
function measure(frame: HTMLIFrameElement, written: Written): void {
  const body = frame.contentDocument?.body;
  if (!body) return;
  // A body is otherwise as wide as its frame, whatever it holds.
  body.style.width = 'fit-content';
  // Without a first element the width is 0, and the frame keeps its style.
  const { width = 0 } = body.firstElementChild?.getBoundingClientRect() ?? {};
  // Rounding up keeps a fraction from being cut off: 320.4 becomes 321.
  Object.assign(written, { width: Math.ceil(width), height: Math.ceil(body.getBoundingClientRect().height) });
  if (written.width === 0 || written.height === 0) return;
  // The frame is shrunk to fit but never enlarged: 800 wide in a parent of 400 gives 0.5, and 300
  // wide gives 1.
  const zoom = Math.min(1, (frame.parentElement?.clientWidth ?? written.width) / written.width);
  Object.assign(frame.style, { width: `${written.width}px`, height: `${written.height}px`, zoom: String(zoom) });
}

/** Puts it into the selected block, or into a new one where there is room. */
async function addAICodeToBYOC(editor: EditorController, { markup, width, height }: Written): Promise<boolean> {
  const { page } = editor;
  const [chosen] = editor.selectedItems;
  // Without both sizes the key esize is left out altogether, so a selected block keeps the one it
  // has.
  const values = { text: storedText(markup), tailwindVersion: '3', ...(width > 0 && height > 0 && { esize: { width, height } }) };
  if (isBlock(chosen)) {
    QZ_ChangeManager.edit([chosen], () => Object.assign(chosen, values));
    editor.resizePage();
    return true;
  }
  const component = await editor.newComponent('QZ_BYOC');
  if (!component || !page || !editor.EDITOR) return false;
  Object.assign(component, values);
  // The values are assigned before this, so the room is sought for the component as it is with
  // them.
  const { x, y } = (await roomFor(editor, page))(component.width, component.height);
  const add = () => {
    // This moves by a difference: from x 10 to a place at x 250 it is 240.
    component.moveBy(x - component.x, y - component.y);
    page.addComponent(component);
  };
  QZ_ChangeManager.edit([component], add, { page });
  editor.resizePage();
  editor.selectItems([component]);
  return true;
}
