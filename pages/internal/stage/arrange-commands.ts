import type { IconName } from '#common/icons.ts';
import { saying } from '#common/widgets/saying.ts';
import type { OrderStep } from './Scene.ts';

type Arranging = 'duplicate' | 'delete' | 'group' | 'ungroup' | OrderStep;

/** What a screen reader is told afterwards. */
const done: Readonly<Record<Arranging, string>> = {
  duplicate: 'Duplicated',
  delete: 'Deleted',
  group: 'Grouped',
  ungroup: 'Ungrouped',
  forward: 'Brought forward:',
  backward: 'Sent backward:',
  front: 'Brought to the front:',
  back: 'Sent to the back:',
};

/** The commands that copy, delete, group and stack a selection, here and on the canvas, which call the steps of the order by other names. */
export function arrangeCommands<Subject>(
  work: Readonly<Record<Arranging, (subject: Subject) => unknown>>,
  steps: Readonly<Record<OrderStep, string>>,
  isOffered: Readonly<Record<'group' | 'ungroup', (subject: Subject) => boolean>>,
  /** Names what is selected. */
  selected: (subject: Subject) => string,
) {
  const command = (name: Arranging, label: string, icon: IconName, ...keys: string[]) => ({
    label,
    icon,
    keys,
    run: saying(done[name], work[name], selected),
  });
  return {
    duplicate: command('duplicate', 'Duplicate', 'square-plus', 'Ctrl+d'),
    delete: command('delete', 'Delete', 'trash', 'Delete', 'Backspace'),
    group: { ...command('group', 'Group', 'border-outer', 'Ctrl+g'), isOffered: isOffered.group },
    ungroup: { ...command('ungroup', 'Ungroup', 'border-style-2', 'Ctrl+Shift+g'), isOffered: isOffered.ungroup },
    forward: command('forward', steps.forward, 'stack-forward', 'Ctrl+ArrowUp'),
    backward: command('backward', steps.backward, 'stack-pop', 'Ctrl+ArrowDown'),
    front: command('front', steps.front, 'arrow-up', 'Ctrl+Shift+ArrowUp'),
    back: command('back', steps.back, 'arrow-down', 'Ctrl+Shift+ArrowDown'),
  };
}
