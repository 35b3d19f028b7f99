import type { TemplateResult } from 'lit';
import { choice } from '#common/widgets/fields/choices.ts';
import type { EditorController } from '../canvas/EditorController.ts';

const kits = { wire: { label: 'Wireframe comps', icon: 'square' }, sketch: { label: 'Sketchy comps', icon: 'scribble' } } as const;

/** The choice between the clean and the hand-drawn kit; `inWords` where there is room. */
export const fidelitySwitch = (editor: EditorController, inWords = false): TemplateResult =>
  choice(
    'Kit',
    { value: editor.fidelityType, write: (kit) => editor.setFidelityType(kit) },
    inWords ? { wire: kits.wire.label, sketch: kits.sketch.label } : kits,
  );
