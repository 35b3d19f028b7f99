import { nothing } from 'lit';
import type { Feature } from '../Feature.ts';
import { Lazy } from '../Lazy.ts';
import { opensOn } from '../opens-on.ts';

const controller = new Lazy('specController', async () => (await import('./SpecController.ts')).SpecController);

/** Spec mode: a click shows what a developer needs of a component, and nothing can be edited. */
export const specs: Feature = {
  controller,
  isPublic: true,
  notInSuggestMode: true,
  mode: {
    id: 'qzNavSpecsBtn',
    title: 'Spec',
    icon: 'ruler-measure',
    isOn: (editor) => editor.SPECMODE,
    enter: controller.run((specs) => specs.setMode()),
    leave: () => qz_main.specController?.unsetMode(),
  },
  parts: { rightSide: ({ SPECMODE }) => (SPECMODE ? qz_main.specController?.element : nothing) },
  keys: { viewing: { Escape: ({ SPECMODE }) => SPECMODE && qz_main.specController?.stepBack() } },
  viewChanged: () => qz_main.specController?.followPage(),
  // While no component is chosen it shows the style guide.
  start: (editor) => opensOn(editor, 'styleguide') && editor.switchMode(specs.mode),
};
