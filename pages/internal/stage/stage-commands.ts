import type { IconName } from '#common/icons.ts';
import type { Command } from '#common/widgets/command.ts';
import { alignCommands } from './align-commands.ts';
import { arrangeCommands } from './arrange-commands.ts';
import type { Flag } from './Scene.ts';
import type { Stage } from './Stage.ts';

const flag = (name: Flag, on: readonly [string, IconName], off: readonly [string, IconName], keys: readonly string[]) =>
  ({
    label: ({ commands }) => (commands.haveFlag(name) ? off : on)[0],
    icon: ({ commands }) => (commands.haveFlag(name) ? off : on)[1],
    keys,
    isOffered: ({ scene }) => Boolean(scene.edits.flag),
    run: ({ commands }) => commands.toggleFlag(name),
  }) satisfies Command<Stage>;

/** The commands for the things of a drawing. Their keys are those that the canvas has for its components. */
export const stageCommands = {
  ...alignCommands(
    ({ commands }: Stage) => commands,
    ({ commands }) => !commands.canDistribute,
  ),
  ...arrangeCommands<Stage>(
    {
      duplicate: ({ commands }) => commands.duplicate(),
      delete: ({ commands }) => commands.delete(),
      group: ({ commands }) => commands.group(),
      ungroup: ({ commands }) => commands.ungroup(),
      forward: ({ commands }) => commands.order('forward'),
      backward: ({ commands }) => commands.order('backward'),
      front: ({ commands }) => commands.order('front'),
      back: ({ commands }) => commands.order('back'),
    },
    { forward: 'Bring forward', backward: 'Send backward', front: 'Bring to Front', back: 'Send to Back' },
    {
      group: ({ scene, selection }) => Boolean(scene.edits.group) && selection.things.length > 1,
      ungroup: ({ commands }) => commands.hasGroups,
    },
    ({ told }) => told?.words ?? '',
  ),

  selectAll: { label: 'Select all', icon: 'border-style-2', keys: ['Ctrl+a'], run: ({ commands }) => commands.selectAll() },
  /** The browser itself handles the key. */
  copy: { label: 'Copy', icon: 'copy', shownKey: 'Ctrl+c', run: ({ clipboard }) => clipboard.copyNow() },
  hide: flag('hidden', ['Hide', 'eye-off'], ['Show', 'eye'], ['Ctrl+Shift+h']),
  lock: flag('locked', ['Lock', 'lock'], ['Unlock', 'lock-open'], ['Ctrl+Shift+l']),
} as const satisfies Readonly<Record<string, Command<Stage>>>;
