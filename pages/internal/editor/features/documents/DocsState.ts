import { Editor } from '@tiptap/core';
import type { EditorController } from '../../canvas/EditorController.ts';
import { formats } from '../../powerups/writing/rich-text/formats.ts';
import { ProjectDocument } from './ProjectDocument.ts';
import { Templates } from './Templates.ts';

/** The state that the topics of the documents controller share. The text editor lives as long as the window. */
export class DocsState {
  readonly element = Object.assign(document.createElement('div'), { id: 'qz_articleeditor', className: 'doc-text' });
  readonly text = new Editor({
    element: this.element,
    extensions: formats,
    editable: false,
    editorProps: { attributes: { 'aria-label': 'Document', 'aria-multiline': 'true', role: 'textbox' } },
  });
  readonly document: ProjectDocument;
  readonly templates: Templates;
  /** The user has chosen to start without a template. */
  startsBlank = false;

  constructor(readonly editor: EditorController) {
    this.document = new ProjectDocument(editor, this.text);
    this.templates = new Templates(this);
  }

  get readOnly(): boolean {
    return !this.editor.EDITOR || Boolean(qz_main.PUBLIC) || !this.document.isLoaded;
  }
}
