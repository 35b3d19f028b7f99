/*
 * Lays out the bar for a selection of several widgets: their number, a menu for aligning and
 * distributing, the stack tools and the common stage buttons. The commands themselves come from
 * the stage; only their labels in the menu are replaced by the words listed here.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { commandItem } from '#common/widgets/command.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import type { Stage } from '#stage/Stage.ts';
import { stageCommands } from '#stage/stage-commands.ts';
import { stageButton } from '../stage/menus.ts';
import type { WireframeScreen } from './document/screen.ts';
import { stackTools } from './stack-actions.ts';

/** The tools over several selected widgets. */
export function severalTools(stage: Stage<WireframeScreen>): unknown {
  // The menu hangs on the button, not on the icon in it that may have been hit, and its items are
  // built at the click.
  const align = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, alignItems(stage));
  return [
    html`<span class="wireframe-count">${stage.selection.things.length} selected</span><i class="qz-split"></i>
      <button class="qz-tool" aria-label="Align and distribute" aria-haspopup="menu" @click=${align}>${icon('layout-align-left')}</button>`,
    stackTools(stage),
    stageButton(stage, 'group'),
    html`<i class="qz-split"></i>`,
    stageButton(stage, 'forward'),
    stageButton(stage, 'backward'),
    html`<i class="qz-split"></i>`,
    stageButton(stage, 'duplicate'),
    stageButton(stage, 'delete'),
  ];
}

/** The words that this bar has for the commands of every drawing. */
const aligning = [
  ['alignLeft', 'Align left'],
  ['alignCenter', 'Align centre'],
  ['alignRight', 'Align right'],
  'line',
  ['alignTop', 'Align top'],
  ['alignMiddle', 'Align middle'],
  ['alignBottom', 'Align bottom'],
  'line',
  ['distributeAcross', 'Distribute horizontally'],
  ['distributeDown', 'Distribute vertically'],
] as const;

/**
 * A 'line' passes through as a separator. For a pair, the label is spread last and so wins over
 * the command's own.
 */
const alignItems = (stage: Stage<WireframeScreen>): MenuItem[] =>
  aligning.map((entry) => (entry === 'line' ? entry : commandItem<Stage>({ ...stageCommands[entry[0]], label: entry[1] }, stage as never)));
