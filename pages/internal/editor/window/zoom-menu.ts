import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { commandItem } from '#common/widgets/command.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { zoomCommands } from '../canvas/input/canvas-commands.ts';

/** Shows the scale of the page, and changes it. */
export function zoomMenu(editor: EditorController): unknown {
  if (!editor.page) return nothing;
  const menu = ({ currentTarget }: Event) =>
    openMenu(
      currentTarget as HTMLElement,
      [
        commandItem(zoomCommands.in, editor),
        commandItem(zoomCommands.out, editor),
        'line',
        commandItem(zoomCommands.whole, editor),
        commandItem(zoomCommands.full, editor),
      ],
      { head: editor.activeFeatures.some(({ parts }) => parts?.zoomMenu) ? html`${editor.partsAt('zoomMenu')}` : undefined },
    );
  return html`<button class="qz-btn is-plain" title="Zoom" aria-haspopup="menu" @click=${menu}>
    ${Math.round(editor.SCALE * 100)}%${icon('chevron-down')}
  </button>`;
}
