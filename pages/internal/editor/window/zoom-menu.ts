import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { ctrl } from '#common/utils/platform.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** Shows the scale of the page, and changes it. */
export function zoomMenu(editor: EditorController, whole = 'Whole page'): unknown {
  if (!editor.page) return nothing;
  const menu = ({ currentTarget }: Event) =>
    openMenu(
      currentTarget as HTMLElement,
      [
        { label: 'Zoom in', shortcut: ctrl('+'), disabled: !editor.canZoom(1), run: () => editor.zoomPlus() },
        { label: 'Zoom out', shortcut: ctrl('-'), disabled: !editor.canZoom(-1), run: () => editor.zoomMinus() },
        'line',
        { label: whole, shortcut: ctrl('1'), run: () => editor.zoomFit() },
        { label: 'Full size', shortcut: ctrl('0'), run: () => editor.viewFullSize() },
      ],
      { head: editor.activeFeatures.some(({ parts }) => parts?.zoomMenu) ? html`${editor.partsAt('zoomMenu')}` : undefined },
    );
  return html`<button class="qz-btn is-plain" title="Zoom" aria-haspopup="menu" @click=${menu}>
    ${Math.round(editor.SCALE * 100)}%${icon('chevron-down')}
  </button>`;
}
