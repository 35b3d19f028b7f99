import { html, nothing } from 'lit';
import { toggleButton } from '#common/widgets/fields/choices.ts';
import type { Change } from '#contract/rooms/changes.ts';
import { loadKind } from '../../components/base/kinds.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('drawController', async () => {
  // The first drawing shows its panels too, however quickly it is made.
  const [{ DrawController }] = await Promise.all([import('./DrawController.ts'), loadKind('QZ_Draw')]);
  return DrawController;
});
const toggle = controller.run((pencil) => pencil.toggleDrawMode());

const show = controller.run((pencil, change: Change<'updateDraw'>, pageid: string, sender: string) =>
  pencil.others.show(change, pageid, sender),
);

/** Drawing freehand, and erasing what was drawn. */
export const pencil: Feature = {
  controller,
  parts: {
    // The button keeps its place in every mode, so that the switch of the modes beside it does not move.
    barMiddle: ({ EDITOR, isEditing, CURRENTMODE }) =>
      EDITOR
        ? html`<span style=${isEditing && CURRENTMODE !== 'comment' ? nothing : 'visibility: hidden'}>
            ${toggleButton('Draw', { value: qz_main.drawController?.DRAWMODE ?? false, write: () => toggle() }, 'pencil')}
          </span>`
        : nothing,
    overCanvas: () => qz_main.drawController?.tools() ?? nothing,
  },
  commands: [{ label: 'Draw freehand', keys: ['p'], run: () => toggle() }],
  keys: { editing: { Escape: () => qz_main.drawController?.hideDrawMode() ?? false } },
  viewChanged: ({ isEditing, CURRENTMODE }) => (isEditing && CURRENTMODE !== 'comment') || qz_main.drawController?.hideDrawMode(),
  receivers: {
    changesync: ({ changeobj, pageid, sessionID }: { changeobj?: Change; pageid: string; sessionID: string }) =>
      changeobj?.type === 'updateDraw' && show(changeobj, pageid, sessionID),
  },
};
