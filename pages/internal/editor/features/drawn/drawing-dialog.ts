/*
 * Shows a dialog that sends the typed prompt to the AI, to draw something new or to change what
 * was selected when it opened. Both buttons and the Enter key lead to the local function `ask`,
 * which checks the prompt, marks the dialog as busy and waits for the request. The prompt and the
 * busy flag live in the closure, so a change of the flag shows only after redraw().
 */
import { html } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { isPromptTooLong, requireAI } from '#common/utils/ai.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { changeComponents, withoutContents } from '../../generating/change-content.ts';

/** Asks what is to be drawn; where something is selected, also how that is to be changed. Closing it ends the work. */
export function openDrawingDialog(editor: EditorController): Promise<unknown> {
  // Taken once, at opening: a later change of the selection alters neither the wording nor what is
  // sent. Without a page the list is empty and the dialog only draws.
  const selected = withoutContents(editor.page?.groupManager.componentsOf(editor.selectedItems) ?? []);
  let prompt = '';
  let isBusy = false;
  const ask = async (dialog: Dialog<unknown>, isChange: boolean) => {
    // The buttons are disabled while busy, but a read-only text field still reports Enter, so a
    // second request has to be stopped here.
    if (isBusy) return;
    if (!prompt.trim()) {
      void alert('Prompt cannot be empty.');
      return;
    }
    if (isPromptTooLong(prompt) || !requireAI()) return;
    isBusy = true;
    dialog.redraw();
    try {
      await (isChange
        ? changeComponents(selected, prompt, {}, dialog.lifetime)
        : aiSource()?.aiToolSync({ prompt }, 'gendraw', dialog.lifetime));
      dialog.close();
    } catch (error) {
      // Closing the dialog aborts its lifetime and with it the request. The error that follows is
      // no problem to tell, and there is no dialog left to redraw.
      if (dialog.lifetime.aborted) return;
      tellProblem(error);
      isBusy = false;
      dialog.redraw();
    }
  };
  const canChange = selected.length > 0;
  return openDialog({
    title: canChange ? 'Change with AI' : 'Draw with AI',
    width: 480,
    body: (dialog) => {
      const type = ({ currentTarget }: Event) => {
        prompt = (currentTarget as HTMLTextAreaElement).value;
      };
      const press = (event: KeyboardEvent) => {
        // Shift+Enter keeps its line break. Plain Enter does what the main button does: change if
        // something is selected, otherwise draw.
        if (event.key !== 'Enter' || event.shiftKey) return;
        event.preventDefault();
        void ask(dialog, canChange);
      };
      const hint = canChange
        ? 'Translate these notes, make the risks red …'
        : 'The way of a refund, a sign-in screen, the tables of a library …';
      return html`<label class="qz-label">
          ${canChange ? 'What should change?' : 'What should it show?'}
          <textarea id="qzModifyWithAIPrompt" class="qz-field qz-scroll" rows="4" autofocus placeholder=${hint} ?readonly=${isBusy} @input=${type} @keydown=${press}></textarea>
        </label>
        ${isBusy ? busyLine(canChange ? 'Changing' : 'Drawing') : ''}`;
    },
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button id="qzCreateWithAIModify" class="qz-btn is-large ${canChange ? '' : 'is-main'}" ?disabled=${isBusy} @click=${() => ask(dialog, false)}>
          ${canChange ? 'Draw something new' : 'Draw'}
        </button>
        ${canChange ? html`<button id="qzSubmitModifyUIBtn" class="qz-btn is-main is-large" ?disabled=${isBusy} @click=${() => ask(dialog, true)}>Change</button>` : ''}`,
  });
}
