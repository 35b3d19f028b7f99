import type { Command } from '#common/widgets/command.ts';
import { alignCommands } from './align-commands.ts';
import type { Flag } from './Scene.ts';
import type { Stage } from './Stage.ts';

const isSeveral = ({ selection }: Stage) => selection.things.length > 1;

const flag = (name: Flag, on: string, off: string, keys: readonly string[]) =>
  ({
    label: ({ commands }) => (commands.haveFlag(name) ? off : on),
    keys,
    isOffered: ({ scene }) => Boolean(scene.edits.flag),
    run: ({ commands }) => commands.toggleFlag(name),
  }) satisfies Command<Stage>;

/** What can be done with the things of a drawing. Its keys are those that the canvas has for its components. */
export const stageCommands = {
  ...alignCommands(
    ({ commands }: Stage) => commands,
    ({ commands }) => !commands.canDistribute,
  ),

  selectAll: { label: 'Select all', keys: ['Ctrl+a'], run: ({ commands }) => commands.selectAll() },
  duplicate: { label: 'Duplicate', keys: ['Ctrl+d'], run: ({ commands }) => commands.duplicate() },
  /** Its key is the browser's own. */
  copy: { label: 'Copy', shownKey: 'Ctrl+c', run: ({ clipboard }) => clipboard.copyNow() },
  delete: { label: 'Delete', keys: ['Delete', 'Backspace'], run: ({ commands }) => commands.delete() },

  group: {
    label: 'Group',
    keys: ['Ctrl+g'],
    isOffered: (stage) => Boolean(stage.scene.edits.group) && isSeveral(stage),
    run: ({ commands }) => commands.group(),
  },
  ungroup: {
    label: 'Ungroup',
    keys: ['Ctrl+Shift+g'],
    isOffered: ({ commands }) => commands.hasGroups,
    run: ({ commands }) => commands.ungroup(),
  },
  hide: flag('hidden', 'Hide', 'Show', ['Ctrl+Shift+h']),
  lock: flag('locked', 'Lock', 'Unlock', ['Ctrl+Shift+l']),

  forward: { label: 'Bring Forward', keys: ['Ctrl+ArrowUp'], run: ({ commands }) => commands.order('forward') },
  backward: { label: 'Send Backward', keys: ['Ctrl+ArrowDown'], run: ({ commands }) => commands.order('backward') },
  front: { label: 'Bring to Front', keys: ['Ctrl+Shift+ArrowUp'], run: ({ commands }) => commands.order('front') },
  back: { label: 'Send to Back', keys: ['Ctrl+Shift+ArrowDown'], run: ({ commands }) => commands.order('back') },
} as const satisfies Readonly<Record<string, Command<Stage>>>;
