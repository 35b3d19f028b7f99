/*
 * Builds the toolbar for selected notes and the panel that repeats a component in a grid. The
 * toolbar reads its state from the first selected note and writes through `property`, `entry` or
 * `edit`, so one click reaches the whole selection. The panel keeps its two counts to itself and
 * hands them to the edit manager when its button is clicked.
 */
import './notes.css';
import { icon } from '#common/icons.ts';
import { commonColors } from '#common/widgets/fields/color-picker.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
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
} from '../base/kind.ts';
import type { AnyPart } from '../base/SettingsPart.ts';
import { QZ_BackgroundSettings } from '../settingparts/QZ_BackgroundSettings.ts';
import { QZ_BorderSettings } from '../settingparts/QZ_BorderSettings.ts';
import { notePalette, noteShadow } from './paper.ts';
import type { QZ_Note2 } from './QZ_Note2.ts';

type Note = QZ_Note2 & { sticker: boolean; readonly defaults: { sticker: boolean } };

/** Offers what the selected notes have. The first of them decides what a toggle does to all. */
export class NoteToolbar extends QuickToolbar<Note> {
  protected override shows(part: AnyPart): boolean {
    return part.isNeeded && !(part instanceof QZ_BorderSettings);
  }

  /** Paper has its own colours. */
  protected override buttonOf(part: AnyPart): unknown {
    if (!(part instanceof QZ_BackgroundSettings)) return super.buttonOf(part);
    // The entry writes colour 0 alone, so a second fill colour survives: `['#333333', '#222222']`
    // becomes `['#D6E4FF', '#222222']`. The value shown is that of the first note.
    const color = { ...this.entry('fillColors', 0), value: this.components[0]?.fillColors[0] };
    return [
      html`<div class="editor-note-colors">${swatches('Paper colour', color, notePalette.slice(0, 8))}</div>`,
      colorButton('More colours', color, { palette }),
      html`<i class="qz-split"></i>`,
    ];
  }

  /** The tools beside the size of the letters, behind the button of the font. */
  fontTools(): unknown {
    // The size is worked out for each note from its own text and box, so the selected notes can
    // end up with different sizes.
    const fit = () => this.edit((note) => assignVisibly(note, 'fontSize', fittingSize(note)));
    return this.has('text') && html`<button class="qz-btn is-wide" @click=${fit}>${icon('text-resize')}Auto size</button>`;
  }

  protected override get rareItems(): MenuItem[] {
    const hasShadow = this.components[0]?.shadowType !== 'none';
    // A shadow is a text, not a flag. Switching off writes 'none' and switching on writes
    // `noteShadow`, so a preset such as 'all' does not come back after two clicks.
    const cast = () => this.property('shadowType').write(hasShadow ? 'none' : noteShadow);
    return [
      this.has('fold') && { label: 'Shadow', checked: hasShadow, run: cast },
      this.toggle('Folded corner', 'fold'),
      this.toggle('Author', 'showAuthor'),
      this.toggle('Sticker', 'sticker'),
    ];
  }

  private toggle(label: string, name: 'fold' | 'showAuthor' | 'sticker'): MenuItem {
    // Taken when the menu is built, and the click writes its opposite to all. Notes with false,
    // true, true therefore all become true, instead of each being flipped.
    const checked = this.components[0]?.[name] === true;
    return this.has(name) && { label, checked, run: () => this.property(name).write(!checked) };
  }
}

/**
 * The class above can use this constant because `buttonOf` reads it when called, not while the
 * class is being defined.
 */
const palette = [...notePalette, ...commonColors];

/** Fills a grid with copies of the note. */
export class NotePanel extends PropertiesPanel<QZ_Component> {
  private readonly grid = { rows: 1, columns: 1 };

  override controls() {
    // The counts are read at the click, so the latest ones entered apply.
    const repeat = () => this.editor.editManager.repeatComponentInGrid(this.grid.rows, this.grid.columns);
    const limits = { min: 1, max: 20, decimals: 0 };
    return [
      numberBox('Rows', this.count('rows'), limits),
      numberBox('Columns', this.count('columns'), limits),
      html`<button class="qz-btn is-wide" @click=${repeat}>Repeat in a grid</button>`,
    ];
  }

  private count(name: 'rows' | 'columns'): Property<number> {
    // The count lives in the panel and not in a component, so the panel has to be drawn again here
    // to show it.
    const write = (count: number) => {
      this.grid[name] = count;
      this.renderNow();
    };
    return { value: this.grid[name], write };
  }
}
