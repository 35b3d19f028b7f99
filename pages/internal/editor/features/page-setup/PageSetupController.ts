import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { checkBox, colorBox, dropDown, numberBox } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { type SizeSettings, sizeSettingsOf } from '../../model/page-size.ts';
import { openSettings, settingsGroup } from '../../window/settings-dialog.ts';
import type { GridController } from '../grid/GridController.ts';
import { pagePresetArray, settingsOfPreset } from './presets.ts';

type Size = Required<SizeSettings>;

const presets: Record<string, string> = Object.fromEntries(pagePresetArray.map(({ value, text }) => [value, text]));

const onBoard = html`<p class="qz-quiet">A board has no edge: its size is that of its exported pictures.</p>`;

/** The dialog for the size and the background of pages, `qz_main.pageSetupController`. */
export class PageSetupController {
  private redraw = () => {};

  constructor(private readonly editor: EditorController) {}

  async open(): Promise<void> {
    const { editManager } = this.editor;
    const grids = await this.editor.use('gridController');
    if (!grids || !editManager.page) return;
    const reset = html`<button class="qz-btn is-large is-plain" @click=${() => editManager.resetPageSizeSettings()}>Reset size</button>`;
    const groups = (redraw: () => void) => {
      this.redraw = redraw;
      return [
        settingsGroup('All pages', this.projectControls(grids)),
        settingsGroup('This page', this.pageControls(grids)),
        qz_main.IDEAMODE ? onBoard : nothing,
      ];
    };
    await openSettings('Page size and background', groups, reset);
  }

  private projectControls(grids: GridController): unknown[] {
    const { projectObj, editManager } = this.editor;
    const size = sizeSettingsOf(null, projectObj);
    const change = async (next: Size) => {
      const question = 'Note: This will modify size of all pages in this project. Continue? ';
      if (next.sizeType === size.sizeType || (await confirm(question, { action: 'Continue' }))) editManager.setProjectSize(next);
      this.redraw();
    };
    const paint = this.shown((color: string) => grids.setBackground(color));
    return [
      sizeControls(this.editor, 'Size of all pages', size, change),
      colorControls('Background of all pages', grids.backgroundColor, paint, grids),
    ];
  }

  private pageControls(grids: GridController): unknown[] {
    const { page, projectObj, editManager } = this.editor;
    if (!page) return [];
    const size = sizeSettingsOf(page, projectObj);
    const resize = this.shown((next: Size | null) => editManager.setPageSize(next));
    const paint = this.shown((color: string | null) => editManager.setPageBackground(color));
    const ownColor = page.backgroundColor || grids.backgroundColor;
    const wide = { width: 'wide' } as const;
    return [
      checkBox('A size of its own', { value: page.overrideSize, write: (isOwn) => resize(isOwn ? size : null) }, wide),
      page.overrideSize ? sizeControls(this.editor, 'Size of this page', size, resize) : nothing,
      checkBox('A background of its own', { value: page.overrideBackground, write: (isOwn) => paint(isOwn ? ownColor : null) }, wide),
      page.overrideBackground ? colorControls('Background of this page', ownColor, paint, grids) : nothing,
    ];
  }

  private shown<Value>(write: (value: Value) => void): (value: Value) => void {
    return (value) => {
      write(value);
      this.redraw();
    };
  }
}

/** Only a custom size can be typed; every size can be turned. */
function sizeControls(editor: EditorController, label: string, size: Size, change: (size: Size) => unknown): unknown[] {
  const { sizeType, origWidth, origHeight, autoResize } = size;
  // Another version may know more presets.
  const value = Object.hasOwn(presets, sizeType) ? sizeType : 'custom';
  const list = dropDown(label, { value, write: (chosen) => change(settingsOfPreset(chosen)) }, presets, { width: 'wide' });
  if (value === 'sizeless') return [list];
  const limits = { min: 10, max: editor.RESTRICT_SIZE_LIMIT, decimals: 0, unit: 'px', disabled: value !== 'custom' };
  const side = (name: 'origWidth' | 'origHeight') => ({
    value: size[name],
    write: (length: number) => {
      if (length === limits.max) editor.displaySizeRestiction();
      change({ ...size, [name]: length });
    },
  });
  const turn = () => change({ ...size, origWidth: origHeight, origHeight: origWidth });
  return [
    list,
    numberBox('Width', side('origWidth'), limits),
    numberBox('Height', side('origHeight'), limits),
    html`<button class="qz-btn" @click=${turn}>${icon('arrows-exchange')}${origWidth > origHeight ? 'Portrait' : 'Landscape'}</button>`,
    checkBox('Grow with content', { value: autoResize, write: (autoResize) => change({ ...size, autoResize }) }),
  ];
}

function colorControls(label: string, value: string, write: (color: string) => void, grids: GridController): unknown[] {
  const isClear = value === 'transparent';
  const remembered = grids.backgroundColorGlobalTransparent;
  return [
    colorBox(label, { value: isClear ? remembered : value, write }, { disabled: isClear }),
    checkBox('Transparent', { value: isClear, write: (isOn) => write(isOn ? 'transparent' : remembered) }),
  ];
}

declare global {
  interface QZ_Main {
    pageSetupController?: PageSetupController;
  }
}
