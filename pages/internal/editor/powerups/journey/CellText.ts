import { Editor } from '@tiptap/core';
import { Selection } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import StarterKit from '@tiptap/starter-kit';
import { html, type TemplateResult } from 'lit';
import type { IconName } from '#common/icons.ts';
import { mergeWords } from '#common/utils/merge-words.ts';
import { sanitise } from '#common/utils/sanitise.ts';
import { toggleButton } from '#common/widgets/controls.ts';

/** The formatted text of a cell while somebody writes it. */
export class CellText {
  readonly element = Object.assign(document.createElement('div'), { className: 'qz-field qz-scroll journey-writing' });
  private readonly editor: Editor;
  /** What the editor has made of the text that it began with. */
  private readonly first: string;

  constructor(
    private readonly before: string,
    redraw: () => void,
  ) {
    this.editor = new Editor({
      element: this.element,
      extensions: [StarterKit.configure({ heading: { levels: [3] }, link: { openOnClick: false }, codeBlock: false, trailingNode: false })],
      content: sanitise(before),
      editorProps: {
        attributes: { class: 'journey-text', dir: 'auto', role: 'textbox', 'aria-label': 'Text', 'aria-multiline': 'true' },
        handlePaste: (view, { clipboardData }) => insertPlainText(view, clipboardData),
        handleDrop: dropPlainText,
        // The editor would keep the key for itself; with it one leaves the text.
        handleDOMEvents: { keydown: (_view, { key }) => key === 'Escape' },
      },
    });
    this.first = this.editor.getHTML();
    this.editor.on('transaction', redraw);
  }

  focus(): void {
    // The library's own command waits for a frame, and letters would be lost.
    const { view, state } = this.editor;
    view.dispatch(state.tr.setSelection(Selection.atEnd(state.doc)));
    view.focus();
  }

  /** What was written here, merged with what others have written in `present` since; nothing where the user has changed nothing. */
  over(present: string): string | undefined {
    const written = this.editor.isEmpty ? '' : this.editor.getHTML();
    if (written === this.first || (this.editor.isEmpty && !this.before)) return undefined;
    return present === this.before ? written : mergeWords(this.first, written, present);
  }

  destroy(): void {
    this.editor.destroy();
  }

  tools(): TemplateResult {
    const { editor } = this;
    const tool = (
      label: string,
      name: IconName,
      kind: string,
      toggle: 'toggleBold' | 'toggleItalic' | 'toggleUnderline' | 'toggleStrike' | 'toggleBulletList' | 'toggleOrderedList',
    ) => toggleButton(label, { value: editor.isActive(kind), write: () => editor.chain().focus()[toggle]().run() }, name);
    return html`<div class="qz-line" role="toolbar" aria-label="Format" @mousedown=${(event: Event) => event.preventDefault()}>
      ${tool('Bold', 'bold', 'bold', 'toggleBold')}${tool('Italic', 'italic', 'italic', 'toggleItalic')}
      ${tool('Underline', 'underline', 'underline', 'toggleUnderline')}${tool('Strikethrough', 'strikethrough', 'strike', 'toggleStrike')}
      ${tool('Bulleted list', 'list', 'bulletList', 'toggleBulletList')}${tool('Numbered list', 'list-numbers', 'orderedList', 'toggleOrderedList')}
    </div>`;
  }
}

/** Formats of what comes from elsewhere stay behind. */
function insertPlainText(view: EditorView, data: DataTransfer | null): boolean {
  // The editor's own paste of a plain text comes without data.
  if (!data) return false;
  const { body } = new DOMParser().parseFromString(data.getData('text/html'), 'text/html');
  return view.pasteText(data.getData('text/plain') || body.textContent);
}

/** What is moved within the text keeps its formats. */
function dropPlainText(view: EditorView, { clientX: left, clientY: top, dataTransfer }: DragEvent, _: unknown, isMoved: boolean): boolean {
  const place = view.posAtCoords({ left, top });
  if (isMoved || !place) return false;
  const { doc, tr } = view.state;
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(place.pos))));
  return insertPlainText(view, dataTransfer);
}
