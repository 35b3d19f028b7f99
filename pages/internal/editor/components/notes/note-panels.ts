import './notes.css';
import type { IconName } from '#common/icons.ts';
import { commonColors } from '#common/widgets/fields/color-picker.ts';
import { fittingSize } from '../base/fitting-size.ts';
import {
  assignVisibly,
  colorButton,
  html,
  numberBox,
  PropertiesPanel,
  type Property,
  QuickToolbar,
  type QZ_Component,
  swatches,
  toggleButton,
  toolButton,
} from '../base/kind.ts';
import type { AnyPart } from '../base/SettingsPart.ts';
import { QZ_BackgroundSettings } from '../settingparts/QZ_BackgroundSettings.ts';
import { QZ_BorderSettings } from '../settingparts/QZ_BorderSettings.ts';
import { notePalette, noteShadow } from './paper.ts';
import type { QZ_Note2 } from './QZ_Note2.ts';

type Note = QZ_Note2 & { sticker: boolean; readonly defaults: { sticker: boolean } };

/** Offers what the selected notes have. The first of them decides what a toggle does to all. */
export class NoteToolbar extends QuickToolbar<Note> {
  /** Paper has its own colours. */
  protected override shows(part: AnyPart): boolean {
    return part.isNeeded && !(part instanceof QZ_BackgroundSettings || part instanceof QZ_BorderSettings);
  }

  override controls() {
    const [first] = this.components;
    const color = { ...this.entry('fillColors', 0), value: first?.fillColors[0] };
    const shadow = {
      value: first?.shadowType !== 'none',
      write: (on: boolean) => this.property('shadowType').write(on ? noteShadow : 'none'),
    };
    const hasText = this.has('text');
    return [
      hasText && numberBox('Font size', this.property('fontSize'), { icon: null, min: 1, unit: 'px' }),
      this.has('lineHeight') && numberBox('Line height', this.property('lineHeight'), { icon: 'line-height', step: 0.1 }),
      hasText && toolButton('Auto size', 'text-resize', () => this.edit((note) => assignVisibly(note, 'fontSize', fittingSize(note)))),
      html`<i class="qz-split"></i><div class="editor-note-colors">${swatches('Paper colour', color, notePalette.slice(0, 8))}</div>`,
      colorButton('More colours', color, { palette }),
      html`<i class="qz-split"></i>`,
      this.has('fold') && toggleButton('Shadow', shadow, 'shadow'),
      this.toggle('Folded corner', 'fold', 'note'),
      this.toggle('Author', 'showAuthor', 'user'),
      this.toggle('Sticker', 'sticker', 'sticker'),
    ];
  }

  private toggle(label: string, name: 'fold' | 'showAuthor' | 'sticker', icon: IconName) {
    return this.has(name) && toggleButton(label, { ...this.property(name), value: this.components[0]?.[name] }, icon);
  }
}

const palette = [...notePalette, ...commonColors];

/** Fills a grid with copies of the note. */
export class NotePanel extends PropertiesPanel<QZ_Component> {
  private readonly grid = { rows: 1, columns: 1 };

  override controls() {
    const repeat = () => this.editor.editManager.repeatComponentInGrid(this.grid.rows, this.grid.columns);
    const limits = { min: 1, max: 20, decimals: 0 };
    return [
      numberBox('Rows', this.count('rows'), limits),
      numberBox('Columns', this.count('columns'), limits),
      html`<button class="qz-btn is-wide" @click=${repeat}>Repeat in a grid</button>`,
    ];
  }

  private count(name: 'rows' | 'columns'): Property<number> {
    const write = (count: number) => {
      this.grid[name] = count;
      this.renderNow();
    };
    return { value: this.grid[name], write };
  }
}
