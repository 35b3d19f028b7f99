import type { Point } from '#common/utils/geometry.ts';
import { commandButton, commandItem, keyTable } from '#common/widgets/command.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { alignOrder } from '#stage/align-commands.ts';
import type { Stage } from '#stage/Stage.ts';
import { stageCommands } from '#stage/stage-commands.ts';

interface LayerActions {
  readonly rename: () => void;
  readonly showProperties: (() => void) | undefined;
}

/** The commands of the stage that rows of the layers have, too. */
const { hide, lock, duplicate, delete: remove } = stageCommands;
export const layerKeys = keyTable<Stage>([hide, lock, duplicate, remove]);

/** What can be done with selected rows of the layers. */
export function layerItems(stage: Stage, { rename, showProperties }: LayerActions): MenuItem[] {
  const { selection } = stage;
  const [only, other] = selection.things;
  const isOne = only !== undefined && !other;
  return [
    !only?.isNameless && { label: 'Rename', icon: 'pencil', shortcut: 'Enter', disabled: !isOne, run: rename },
    showProperties && { label: 'Properties', icon: 'adjustments-horizontal', disabled: !isOne, run: showProperties },
    'line',
    ...items(stage, ['hide', 'lock', 'line', 'front', 'back', 'line', 'duplicate', 'delete']),
  ];
}

const items = (stage: Stage, names: readonly (keyof typeof stageCommands | 'line')[]): MenuItem[] =>
  names.map((name) => (name === 'line' ? name : commandItem<Stage>(stageCommands[name], stage)));

/** A button for a command of the stage, over a selection. */
export const stageButton = <Document>(stage: Stage<Document>, name: keyof typeof stageCommands): unknown =>
  commandButton<Stage>(stageCommands[name], stage as never);

export const alignItems = (stage: Stage): MenuItem[] => items(stage, alignOrder);

export const orderItems = (stage: Stage): MenuItem[] => items(stage, ['forward', 'backward', 'front', 'back']);

/** What a right click on the drawing offers: for the selection, or for all of it. What is pasted comes to lie there. */
export function stageItems(stage: Stage, own: readonly MenuItem[], at?: Point): MenuItem[] {
  const { selection, clipboard } = stage;
  const paste = commandItem(
    { label: 'Paste', icon: 'clipboard', shownKey: 'Ctrl+v', isIdle: () => !clipboard.hasCopies, run: () => clipboard.pasteLast(at) },
    stage,
  );
  if (selection.ids.length === 0) return [paste, ...items(stage, ['selectAll', 'line']), ...own];
  return [
    ...(selection.things.length > 1 ? alignItems(stage) : []),
    ...items(stage, ['line', 'duplicate', 'copy']),
    paste,
    ...items(stage, ['line', 'group', 'ungroup', 'lock', 'hide']),
    'line',
    ...orderItems(stage),
    'line',
    ...own,
    ...items(stage, ['line', 'delete']),
  ];
}
