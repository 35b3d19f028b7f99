import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { IsMacPlatform } from '#common/utils/platform.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { BoardController } from '../canvas/BoardController.ts';

/**
 * The pill at the foot of the board: the mode, then what the features have for `barMiddle`. Any tool but the pencil puts the pencil down.
 */
export function toolPill(editor: BoardController): unknown {
  if (!editor.page) return nothing;
  if (!editor.EDITOR) return reviewTools(editor);
  const putPencilDown = ({ target }: Event) => (target as Element).closest('#qzDrawBtn') || qz_main.drawController?.hideDrawMode();
  return html`<div id="qzBoardToolbar" class="qz-float is-dock" role="toolbar" aria-label="Board tools" @click=${putPencilDown}>
    ${modePicker(editor)}<i class="qz-split"></i>${editor.partsAt('barMiddle')}
  </div>`;
}

function reviewTools(editor: BoardController): unknown {
  const tools = editor.partsAt('reviewTools').filter((tool) => tool && tool !== nothing);
  return tools.length > 0
    ? html`<div id="qzBoardToolbar" class="qz-float is-dock" role="toolbar" aria-label="Board tools">${tools}</div>`
    : nothing;
}

/** A tool of the pill. One that opens a popover is marked by that; any other says whether it `isOn`. */
export function pillButton(
  id: string,
  tip: string,
  name: IconName,
  press: (button: HTMLElement) => unknown,
  isOn?: boolean,
): TemplateResult {
  return html`<button
    id=${id}
    class="qz-tool"
    aria-label=${IsMacPlatform() ? tip.replaceAll('Ctrl', '⌘') : tip}
    aria-pressed=${isOn ?? nothing}
    aria-haspopup=${isOn === undefined ? 'dialog' : nothing}
    @click=${({ currentTarget }: Event) => press(currentTarget as HTMLElement)}
  >
    ${icon(name, 'large')}
  </button>`;
}

/** "Ctrl+Shift+P" as this machine writes it: "⇧⌘P" on a Mac. */
export function keyChip(keys: string, isMac = IsMacPlatform()): string {
  if (!isMac) return keys;
  const parts = keys.split('+').map((part) => part.trim());
  const held = Object.entries(glyphs).filter(([name]) => parts.some((part) => part.toLowerCase() === name));
  return held.map(([, glyph]) => glyph).join('') + (parts.findLast((part) => !(part.toLowerCase() in glyphs)) ?? '');
}

const glyphs = { alt: '⌥', shift: '⇧', ctrl: '⌘' };

/** Draws the button of the modes. While editing is the only one, it just puts the other tools down. */
function modePicker(editor: BoardController): unknown {
  const { modes, compMode } = editor;
  const isPointing = !compMode && !qz_main.drawController?.DRAWMODE;
  if (modes.length === 0) return pillButton('qzModeBtn', 'Select and arrange', 'pointer', () => editor.makeWayForTool(), isPointing);
  const current = modes.find((mode) => mode.isOn(editor));
  const edit = () => (current ? void editor.switchMode() : editor.makeWayForTool());
  const menu = ({ currentTarget }: Event) =>
    openMenu(currentTarget as HTMLElement, [
      { label: 'Edit mode', hint: 'Select and arrange', shortcut: keyChip('Ctrl+E'), checked: !current, run: edit },
      ...modes.map((mode) => ({
        label: `${mode.title} mode`,
        hint: mode.hint,
        shortcut: mode.shortcut && keyChip(mode.shortcut),
        checked: mode === current,
        run: () => void editor.switchMode(mode),
      })),
    ]);
  return html`<button id="qzModeBtn" class="qz-tool is-wide" aria-label="Mode" aria-haspopup="menu" @click=${menu}>
    ${icon(current?.icon ?? 'pointer', 'large')}${icon('chevron-up')}
  </button>`;
}
