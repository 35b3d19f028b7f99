/*
 * Shows a dialog with the code of a block on one side and a live preview on the other. Typing
 * changes a local copy and refills the preview; the block itself changes when save() hands the
 * copy over. The dialog closes with how it was saved, or with nothing after leave(), which asks
 * first if there are changes.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { CodeEditor } from '#common/media/CodeEditor.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { confirm } from '#common/widgets/questions.ts';
import { blockFrame, fillBlockFrame } from '../../components/web/block-frame.ts';
import type { QZ_BYOC } from '../../components/web/QZ_BYOC.ts';

type Ending = 'save' | 'pick';

/** The code of a block beside its preview. Answers how it was saved; nothing when it was not. */
export function editCode(block: QZ_BYOC): Promise<Ending | undefined> {
  const { content } = block;
  // The working copy. content.markup stays the state at opening, used to detect changes and as the
  // base when saving.
  let { markup } = content;

  const save = (dialog: Dialog<Ending>, ending: Ending) => {
    // A refused save leaves the dialog open, so the typed code is not lost.
    if (block.saveHTML(markup, content.markup) !== 'refused') dialog.close(ending);
  };
  const leave = async (dialog: Dialog<Ending>) => {
    const question = 'There are unsaved changes. Do you want to close without saving ?';
    if (markup === content.markup || (await confirm(question, { action: 'Close without saving', danger: true }))) dialog.close();
  };
  // Runs on the event of the preview frame and not earlier, because CodeEditor looks its element
  // up by selector and the frame must be there to be filled.
  const start = (dialog: Dialog<Ending>, frame: HTMLIFrameElement) => {
    const code = new CodeEditor('#qzBYOCCode', { value: markup, highlighter: highlight });
    code.onUpdate((value) => {
      markup = value;
      void fillBlockFrame(frame, { ...content, markup });
    });
    code.update(markup);
    code.textarea.setSelectionRange(0, 0);
    code.textarea.focus();
    const pressKey = (event: KeyboardEvent) => {
      const isSave = (event.ctrlKey || event.metaKey) && ['s', 'Enter'].includes(event.key);
      if (isSave || event.key === 'Escape') event.preventDefault();
      if (isSave) save(dialog, 'save');
      if (event.key === 'Escape') void leave(dialog);
    };
    // Listens on the whole dialog, so the keys also work while a button has the focus.
    frame.closest('dialog')?.addEventListener('keydown', pressKey, { signal: dialog.lifetime });
  };

  return openDialog<Ending>({
    title: 'HTML code',
    about: block.cid,
    width: 1100,
    stays: true,
    save: (dialog) => save(dialog, 'save'),
    body: (dialog) =>
      html`<div class="block-code-editor">
        <div id="qzBYOCCode"></div>
        <div class="block-preview">${blockFrame(({ target }) => start(dialog, target as HTMLIFrameElement))}</div>
      </div>`,
    footer: (dialog) =>
      html`<button class="qz-btn is-plain" @click=${() => save(dialog, 'pick')}>${icon('photo')}Copy the link of an image</button>
        <span class="qz-grow"></span>
        <button class="qz-btn" @click=${() => leave(dialog)}>Cancel</button>
        <button class="qz-btn is-main" @click=${() => save(dialog, 'save')}>Save</button>`,
  });
}

/**
 * Comments come first, so that tags inside them are not coloured; an unclosed one runs to the end.
 * In <a href="x"> the pieces are the tag <a, plain text up to the equals sign, the value "x" and
 * the tag >. Quotes count as a value just after an equals sign, and the final dot takes what is
 * left over.
 */
const tokens = /(<!--.*?(?:-->|$))|(<\/?[\w:-]+|\/?>)|((?<==)(?:"[^"]*"|'[^']*'))|[^<>/"']+|./gs;

/**
 * Each character falls into some token, so all of the code is encoded before it is used as HTML.
 */
function highlight(code: string): string {
  return code.replace(tokens, (text, comment, tag, value) => {
    const kind = (comment && 'comment') || (tag && 'tag') || (value && 'value');
    return kind ? `<span class="code-${kind}">${htmlEncode(text)}</span>` : htmlEncode(text);
  });
}
