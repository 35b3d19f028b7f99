import { nothing } from 'lit';
import { isNewWireframe } from '#subjects/workspaces/new-wireframe.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';

const controller = new Lazy('firstSteps', async () => (await import('./FirstSteps.ts')).FirstSteps);

/** A new wireframe offers sizes and a first step, and the tour has its user draw something and play it. */
export const firstSteps: Feature = {
  controller,
  notInSuggestMode: true,
  // Loaded ahead, so that the panel shows together with the page.
  prepare: () => isNewWireframe(new URLSearchParams(location.search).get('project') ?? '') && controller.load(),
  parts: { overCanvas: ({ pageloaded }) => (pageloaded && qz_main.firstSteps?.draw()) || nothing },
  start: (editor) => isNew(editor) && controller.run((steps) => steps.start())(),
};

function isNew({ EDITOR, projectObj }: EditorController): boolean {
  const given = new URLSearchParams(location.search);
  const isNewFile = given.get('new') === 'wire' && !given.has('draft');
  return EDITOR && (isNewFile || isNewWireframe(projectObj?.id ?? ''));
}
