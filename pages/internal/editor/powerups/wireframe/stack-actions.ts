/*
 * Offers stacking, freeing and putting inside as commands for buttons and menus. Each action sends
 * one change with the selected ids to the stage and then selects what the change gives back, so
 * the selection follows widgets that were made or taken away. Whether a command is offered is
 * decided from the document's nodes.
 */
import { type Command, commandButton, commandItem } from '#common/widgets/command.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { thingName } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import type { wireframeChanges } from './document/changes.ts';
import { isContainer, isStack } from './document/containers.ts';
import type { WireframeScreen } from './document/screen.ts';
import { ladenBox } from './document/stacking.ts';

type ScreenStage = Stage<WireframeScreen>;

/** Turns the selected widgets into a stack, and selects that. */
export function stackThem(stage: ScreenStage): void {
  // Asked again here, since the function can also be called without going through the command.
  if (!canStack(stage)) return;
  const id = stage.change<typeof wireframeChanges, 'stack'>('stack', { ids: stage.selection.ids });
  if (id) stage.selection.select([id]);
}

/**
 * Frees the selected stacks of their layout. Only containers that stay are selected afterwards: all widgets of one that went would look
 * just like it.
 */
export function freeThem(stage: ScreenStage): void {
  if (!chosenOf(stage).some(isStack)) return;
  // An empty list counts as a result too: when no container stays, the selection is emptied.
  const left = stage.change<typeof wireframeChanges, 'free'>('free', { ids: stage.selection.ids });
  if (left) stage.selection.select(left);
}

function putInside(stage: ScreenStage): void {
  const put = stage.change<typeof wireframeChanges, 'putinside'>('putinside', { ids: stage.selection.ids });
  // The box is looked up after the change, and without it neither the selection nor the notice
  // follows.
  const box = put && stage.scene.find(put.id);
  if (!put || !box) return;
  stage.selection.select([put.id]);
  // With one left out the notice begins '1 widget is', with three '3 widgets are'.
  if (put.left > 0) notice(`${put.left} ${put.left === 1 ? 'widget is' : 'widgets are'} not on the ${thingName(box)}, left out`);
}

/**
 * Both the tools and the menu are made from this list, so a command added here appears in each of
 * them.
 */
export const stackCommands = [
  { label: 'Stack them', icon: 'layout-rows', keys: ['Shift+a'], isOffered: canStack, run: stackThem },
  {
    label: 'Free layout',
    icon: 'layout-grid',
    keys: ['Alt+Shift+a'],
    isOffered: (stage) => chosenOf(stage).some(isStack),
    run: freeThem,
  },
] as const satisfies readonly Command<ScreenStage>[];

/** The stack tools over the selection. */
export const stackTools = (stage: ScreenStage): unknown => stackCommands.map((command) => commandButton<ScreenStage>(command, stage));

/** The menu items for stacks: of the selection, or with nothing selected of the whole screen. */
export function stackItems(stage: ScreenStage): MenuItem[] {
  const { nodes } = stage.work.document;
  const { ids } = stage.selection;
  // Without a selection only the whole screen can be meant; the entry is false where no node is a
  // stack.
  if (ids.length === 0)
    return [
      nodes.some(isStack) && {
        label: 'Free all layouts',
        icon: 'layout-grid',
        run: () => void stage.change<typeof wireframeChanges, 'freeall'>('freeall'),
      },
    ];
  // Putting inside is offered only when a laden box is found and the scene knows it too.
  const laden = ladenBox(nodes, ids);
  const box = laden && stage.scene.find(laden.box.id);
  return [
    ...stackCommands.map((command) => commandItem<ScreenStage>(command, stage)),
    box && { label: `Put inside the ${thingName(box)}`, icon: 'arrows-minimize', run: () => putInside(stage) },
  ];
}

/**
 * Gives the nodes in the order of the document, whatever order they were selected in.
 */
function chosenOf({ work, selection }: ScreenStage) {
  return work.document.nodes.filter(({ id }) => selection.ids.includes(id));
}

/**
 * Two widgets are enough. A single one has to be a container that is not a stack yet, so asking
 * twice does not stack a stack.
 */
function canStack(stage: ScreenStage): boolean {
  const [first, other] = chosenOf(stage);
  return other !== undefined || (first !== undefined && isContainer(first) && !isStack(first));
}
