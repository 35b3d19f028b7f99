/*
 * Looks for a language model as soon as the tab opens and draws one of four states from the
 * answer. While no model is found it looks again after each pause, so the instructions give way to
 * the good news without a click. The answer lives in the opened tab, and the drawing function
 * reads it anew at each redraw.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { findModel } from '#common/utils/ai.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { AccountTab } from './AccountController.ts';

const commands = ['curl -fsSL https://ollama.com/install.sh | sh', 'ollama pull qwen2.5:7b'];
/** In milliseconds. */
const pause = 2000;

/** The tab that tells which language model writes, or how to get one. */
export const aiTab: AccountTab = {
  title: 'AI',
  icon: 'sparkles',
  open(account) {
    // Undefined until the first look ends, null when the AI is switched off, empty when no model
    // was found, and otherwise the name of the model.
    let model: string | null | undefined;
    let shortage = '';
    const look = async () => {
      model = await findModel();
      // Another kind of service cannot say.
      if (model) shortage = await QZ_DerezManager.findAIShortage(QZ_UserSession.getUser()).catch(() => '');
      account.redraw();
      // The next look is planned only after this one has ended, so a slow answer is not overtaken.
      // Whether the tab still shows is asked when the pause is over; if it does not, the looking
      // ends. Null and a found model end it too.
      if (model === '') setTimeout(() => account.shows(aiTab) && void look(), pause);
    };
    void look();
    return () => {
      if (model === undefined) return busyLine('Looking for a language model…');
      if (model === null) return html`<p class="qz-quiet">The AI is switched off: the service was started with QZ_AI=off.</p>`;
      return model ? found(model, shortage) : howToGetOne();
    };
  },
};

/**
 * An empty shortage counts as ready, and that is also what remains when the service could not
 * tell.
 */
const found = (model: string, shortage: string): TemplateResult => html`${
  shortage
    ? html`<p class="qz-message is-danger" role="status">${icon('alert-triangle')}${model} answers, but on most boards it cannot. ${shortage}</p>`
    : html`<p role="status">${icon('check')} The AI is ready: ${model} answers.</p>`
}
  <p class="qz-quiet">Look for the sparkles on your boards, or press Ctrl+J there and ask Veka.</p>`;

/**
 * Each command has its own copy button, since they run one after the other: the second uses the
 * program that the first installs.
 */
function howToGetOne(): TemplateResult {
  const row = (command: string) => html`<li>
    <code class="qz-grow">${command}</code>
    <button class="qz-tool" aria-label="Copy “${command}”" @click=${() => copyText(command)}>${icon('copy')}</button>
  </li>`;
  return html`<p>
      The AI is a language model that runs on your own computer, so nothing that you ask leaves it. It takes about 5 GB on the disk, and 8 GB of
      memory. Run these two commands in a terminal:
    </p>
    <ul class="qz-people">${commands.map(row)}</ul>
    ${busyLine('Waiting for the model. This page sees it as soon as it is there.')}
    <p class="qz-quiet">LM Studio and llama.cpp are found too. For a model elsewhere start Quazel with its address in QZ_AI.</p>`;
}
