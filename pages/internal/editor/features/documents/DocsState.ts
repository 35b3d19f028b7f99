import { Editor } from '@tiptap/core';
import type { EditorController } from '../../canvas/EditorController.ts';
import { richTextFormats } from '../../powerups/writing/rich-text/formats.ts';
import { DocumentTemplates } from './DocumentTemplates.ts';
import { ProjectDocument } from './ProjectDocument.ts';

/** The state that the topics of the documents controller share. The text editor lives as long as the window. */
export class DocsState {
  readonly element = Object.assign(document.createElement('div'), { id: 'qz_articleeditor', className: 'doc-text' });
  readonly text = new Editor({
    element: this.element,
    extensions: richTextFormats,
    editable: false,
    editorProps: { attributes: { 'aria-label': 'Document', 'aria-multiline': 'true', role: 'textbox', dir: 'auto' } },
  });
  readonly document: ProjectDocument;
  readonly templates: DocumentTemplates;
  /** The user has chosen to start without a template. */
  startsBlank = false;

  constructor(readonly editor: EditorController) {
    this.document = new ProjectDocument(editor, this.text);
    this.templates = new DocumentTemplates(this);
  }

  get readOnly(): boolean {
    return !this.editor.EDITOR || Boolean(qz_main.PUBLIC) || !this.document.isLoaded;
  }
}
