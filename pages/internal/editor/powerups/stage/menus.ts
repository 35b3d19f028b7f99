import type { Point } from '#common/utils/geometry.ts';
import { ctrl } from '#common/utils/platform.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { Stage } from '#stage/Stage.ts';

interface LayerActions {
  readonly rename: () => void;
  readonly showProperties: (() => void) | undefined;
}

/** What can be done with selected rows of the layers. */
export function layerItems({ commands, selection, scene }: Stage, { rename, showProperties }: LayerActions): MenuItem[] {
  const [only, other] = selection.things;
  const isOne = only !== undefined && !other;
  return [
    !only?.isNameless && { label: 'Rename', shortcut: 'Enter', disabled: !isOne, run: rename },
    showProperties && { label: 'Properties', disabled: !isOne, run: showProperties },
    'line',
    scene.edits.flag && {
      label: commands.haveFlag('hidden') ? 'Show' : 'Hide',
      shortcut: ctrl('SHIFT+H'),
      run: () => commands.toggleFlag('hidden'),
    },
    scene.edits.flag && lockItem(commands),
    'line',
    { label: 'Bring to Front', run: () => commands.order('front') },
    { label: 'Send to Back', run: () => commands.order('back') },
    'line',
    { label: 'Duplicate', shortcut: ctrl('D'), run: () => commands.duplicate() },
    { label: 'Delete', shortcut: 'Del', run: () => commands.delete() },
  ];
}

const lockItem = (commands: Stage['commands']): MenuItem => ({
  label: commands.haveFlag('locked') ? 'Unlock' : 'Lock',
  shortcut: ctrl('SHIFT+L'),
  run: () => commands.toggleFlag('locked'),
});

export const alignItems = ({ commands, selection }: Stage): MenuItem[] => [
  { label: 'Align Left', icon: 'layout-align-left', run: () => commands.align('left') },
  { label: 'Align Center', icon: 'layout-align-center', run: () => commands.align('center') },
  { label: 'Align Right', icon: 'layout-align-right', run: () => commands.align('right') },
  { label: 'Align Top', icon: 'layout-align-top', run: () => commands.align('top') },
  { label: 'Align Middle', icon: 'layout-align-middle', run: () => commands.align('middle') },
  { label: 'Align Bottom', icon: 'layout-align-bottom', run: () => commands.align('bottom') },
  'line',
  selection.ids.length > 2 && {
    label: 'Distribute Horizontally',
    icon: 'layout-distribute-vertical',
    run: () => commands.distribute('x'),
  },
  selection.ids.length > 2 && {
    label: 'Distribute Vertically',
    icon: 'layout-distribute-horizontal',
    run: () => commands.distribute('y'),
  },
];

/** What a right click on the drawing offers: for the selection, or for all of it. What is pasted comes to lie there. */
export function stageItems(stage: Stage, own: readonly MenuItem[], at?: Point): MenuItem[] {
  const { commands, selection, clipboard, scene } = stage;
  const paste = { label: 'Paste', shortcut: ctrl('V'), disabled: !clipboard.hasCopies, run: () => clipboard.pasteLast(at) };
  if (selection.ids.length === 0)
    return [paste, { label: 'Select all', shortcut: ctrl('A'), run: () => commands.selectAll() }, 'line', ...own];
  return [
    ...(selection.things.length > 1 ? alignItems(stage) : []),
    'line',
    { label: 'Duplicate', shortcut: ctrl('D'), run: () => commands.duplicate() },
    { label: 'Copy', shortcut: ctrl('C'), run: () => clipboard.copyNow() },
    paste,
    'line',
    scene.edits.group && selection.things.length > 1 && { label: 'Group', shortcut: ctrl('G'), run: () => commands.group() },
    commands.hasGroups && { label: 'Ungroup', shortcut: ctrl('SHIFT+G'), run: () => commands.ungroup() },
    scene.edits.flag && lockItem(commands),
    scene.edits.flag && { label: 'Hide', shortcut: ctrl('SHIFT+H'), run: () => commands.toggleFlag('hidden') },
    'line',
    { label: 'Bring Forward', shortcut: ctrl('Up'), run: () => commands.order('forward') },
    { label: 'Send Backward', shortcut: ctrl('Dn'), run: () => commands.order('backward') },
    { label: 'Bring Front', shortcut: ctrl('SHIFT+Up'), run: () => commands.order('front') },
    { label: 'Send Back', shortcut: ctrl('SHIFT+Dn'), run: () => commands.order('back') },
    'line',
    ...own,
    'line',
    { label: 'Delete', shortcut: 'Del', run: () => commands.delete() },
  ];
}
