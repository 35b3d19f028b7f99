import type { Property } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

type Memory = Pick<EditorController, 'rememberToggleSettings' | 'toggleSettingSectionState'>;

/** Whether the sections of that name are open, in whichever panel they stand. */
export function isOpen({ rememberToggleSettings, toggleSettingSectionState }: Memory, name: string): Property<boolean> {
  return {
    value: (rememberToggleSettings.get(name) ?? (toggleSettingSectionState ? 'show' : 'hide')) === 'show',
    write: (opens) => rememberToggleSettings.set(name, opens ? 'show' : 'hide'),
  };
}
