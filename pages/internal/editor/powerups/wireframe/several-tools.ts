import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { ctrl } from '#common/utils/platform.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import type { Stage } from '#stage/Stage.ts';
import type { Screen } from './document/screen.ts';
import { stackTools } from './stack-actions.ts';

/** Over several selected widgets. */
export function severalTools(stage: Stage<Screen>): unknown {
  const { commands, selection } = stage;
  const align = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, alignItems(stage));
  return [
    html`<span class="wireframe-count">${selection.things.length} selected</span><i class="qz-split"></i>
      <button class="qz-tool" aria-label="Align and distribute" aria-haspopup="menu" @click=${align}>${icon('layout-align-left')}</button>`,
    stackTools(stage),
    toolButton(`Group (${ctrl('G')})`, 'box', () => commands.group()),
    html`<i class="qz-split"></i>`,
    toolButton('Bring forward', 'stack-pop', () => commands.order('forward')),
    toolButton('Send backward', 'stack-push', () => commands.order('backward')),
    html`<i class="qz-split"></i>`,
    toolButton(`Duplicate (${ctrl('D')})`, 'copy', () => commands.duplicate()),
    toolButton('Delete', 'trash', () => commands.delete()),
  ];
}

function alignItems({ commands }: Stage<Screen>): MenuItem[] {
  const disabled = !commands.canDistribute;
  return [
    { label: 'Align left', icon: 'layout-align-left', run: () => commands.align('left') },
    { label: 'Align centre', icon: 'layout-align-center', run: () => commands.align('center') },
    { label: 'Align right', icon: 'layout-align-right', run: () => commands.align('right') },
    'line',
    { label: 'Align top', icon: 'layout-align-top', run: () => commands.align('top') },
    { label: 'Align middle', icon: 'layout-align-middle', run: () => commands.align('middle') },
    { label: 'Align bottom', icon: 'layout-align-bottom', run: () => commands.align('bottom') },
    'line',
    { label: 'Distribute horizontally', icon: 'layout-distribute-vertical', disabled, run: () => commands.distribute('x') },
    { label: 'Distribute vertically', icon: 'layout-distribute-horizontal', disabled, run: () => commands.distribute('y') },
  ];
}
