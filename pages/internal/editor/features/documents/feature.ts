/*
 * Hooks the document into the editor as a mode: entering it loads the controller on demand and
 * opens the document, and leaving it clears the editor's modes. Most other hooks reach the
 * controller through qz_main and do nothing while there is none.
 */
import { nothing } from 'lit';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('docsController', async () => (await import('./DocsController.ts')).DocsController);

const refresh = () => qz_main.docsController?.document.refresh();

/** The one rich-text document of the project, beside its pages. */
export const documents: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  mode: {
    id: 'qzNavDocsBtn',
    title: 'Docs',
    icon: 'file-text',
    // Outside PUBLIC the mode is offered regardless of the project; under PUBLIC enableDocs must
    // be exactly true, so an unset flag hides it.
    isOffered: ({ projectObj }) => !qz_main.PUBLIC || projectObj?.enableDocs === true,
    isOn: (editor) => editor.CURRENTMODE === 'docs',
    enter: controller.run((docs) => docs.openDocHandler()),
    leave: (editor) => editor.clearModes(),
  },
  parts: { rightSide: ({ CURRENTMODE }) => (CURRENTMODE === 'docs' ? qz_main.docsController?.panel() : nothing) },
  // Viewers may want to copy the whole document.
  keys: { viewing: { 'Ctrl+a': ({ CURRENTMODE }) => CURRENTMODE === 'docs' && qz_main.docsController?.markAll() } },
  start: (editor) => editor.projectObj?.drawingType === 'doc' && editor.use('docsController').then((docs) => docs?.openDocHandler()),
  receivers: { docSaved: refresh },
  reconnected: refresh,
  viewChanged: () => qz_main.docsController?.followRole(),
  sideModeEnded: (mode) => mode === 'docs' && qz_main.docsController?.closeDocsHandler(),
};
