import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { pencil } from '#editor/features/pencil/feature.ts';
import { pillButton } from '../../window/tool-pill.ts';

const toggle = async (editor: EditorController) => (await editor.use('drawController'))?.toggleDrawMode();

/** The pencil of the wireframing editor, as a tool of the pill. */
export const boardPencil: Feature = {
  ...pencil,
  parts: {
    ...pencil.parts,
    barMiddle: (editor) =>
      pillButton('qzDrawBtn', 'Click to draw (Ctrl + 5)', 'pencil', () => toggle(editor), qz_main.drawController?.DRAWMODE ?? false),
  },
  commands: [
    ...(pencil.commands ?? []),
    { label: 'Draw mode', keys: ['Ctrl+5'], works: 'always', menu: 'page', isOffered: ({ rights }) => rights.mayAdd, run: toggle },
  ],
  keys: { ...pencil.keys, viewing: { Escape: () => qz_main.drawController?.hideDrawMode() ?? false } },
};
