import type { IconName } from '#common/icons.ts';
import type { Command } from '#common/widgets/command.ts';
import { alignCommands } from './align-commands.ts';
import type { Flag } from './Scene.ts';
import type { Stage } from './Stage.ts';

const isSeveral = ({ selection }: Stage) => selection.things.length > 1;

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

  selectAll: { label: 'Select all', icon: 'border-style-2', keys: ['Ctrl+a'], run: ({ commands }) => commands.selectAll() },
  duplicate: { label: 'Duplicate', icon: 'square-plus', keys: ['Ctrl+d'], run: ({ commands }) => commands.duplicate() },
  /** Its key is the browser's own. */
  copy: { label: 'Copy', icon: 'copy', shownKey: 'Ctrl+c', run: ({ clipboard }) => clipboard.copyNow() },
  delete: { label: 'Delete', icon: 'trash', keys: ['Delete', 'Backspace'], run: ({ commands }) => commands.delete() },

  group: {
    label: 'Group',
    icon: 'border-outer',
    keys: ['Ctrl+g'],
    isOffered: (stage) => Boolean(stage.scene.edits.group) && isSeveral(stage),
    run: ({ commands }) => commands.group(),
  },
  ungroup: {
    label: 'Ungroup',
    icon: 'border-style-2',
    keys: ['Ctrl+Shift+g'],
    isOffered: ({ commands }) => commands.hasGroups,
    run: ({ commands }) => commands.ungroup(),
  },
  hide: flag('hidden', ['Hide', 'eye-off'], ['Show', 'eye'], ['Ctrl+Shift+h']),
  lock: flag('locked', ['Lock', 'lock'], ['Unlock', 'lock-open'], ['Ctrl+Shift+l']),

  forward: { label: 'Bring forward', icon: 'stack-forward', keys: ['Ctrl+ArrowUp'], run: ({ commands }) => commands.order('forward') },
  backward: { label: 'Send backward', icon: 'stack-pop', keys: ['Ctrl+ArrowDown'], run: ({ commands }) => commands.order('backward') },
  front: { label: 'Bring to Front', icon: 'arrow-up', keys: ['Ctrl+Shift+ArrowUp'], run: ({ commands }) => commands.order('front') },
  back: { label: 'Send to Back', icon: 'arrow-down', keys: ['Ctrl+Shift+ArrowDown'], run: ({ commands }) => commands.order('back') },
} as const satisfies Readonly<Record<string, Command<Stage>>>;
