/*
 * Builds the controls for selected tree diagrams twice, as a panel and as a shorter toolbar, out
 * of the same pieces. Theme, line colour and folding are read and written through helpers that
 * take the panel itself, so both places show the same value and change it in the same way. The
 * lists follow the selection: folding depends on the first diagram, and Import is left out as soon
 * as a second one is selected.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { colorOr } from '#common/utils/colours.ts';
import { choice, dropDown, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { flavours, isFlavour } from '#contract/powerups/tree-flavours.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { type Colors, colorRows, colorTools, documentColor, menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { type QZ_TreeDiagram_ID, treeThemes } from './QZ_TreeDiagram_ID.ts';

/**
 * Reads only the first border colour, while writing replaces the whole list by a list of one.
 */
const colorsOf = (panel: Settings<QZ_TreeDiagram_ID>): Colors => [
  [
    'Lines',
    'line',
    documentColor(
      panel,
      ({ borderColors: [color] }) => colorOr(color, '#98a39e'),
      (diagram, color) => Object.assign(diagram, { borderColors: [color] }),
    ),
  ],
];

/** All take the opposite of what the first one has; only the first is brought into view. */
function autoFold(panel: Settings<QZ_TreeDiagram_ID>) {
  // Undefined where nothing is selected or the flavour of the first diagram does not fold; both
  // lists then leave the control out.
  const [first] = panel.components;
  if (!first || !isFlavour(first.designType) || !flavours[first.designType].folds) return undefined;
  const write = (folds: boolean) => {
    first.revealOnResize = true;
    panel.edit((diagram) => Object.assign(diagram, { autoFold: String(folds) }));
  };
  // The setting is stored as text, and everything but 'false' counts as folding, so a diagram
  // without a value shows as on.
  return { value: first.autoFold !== 'false', write };
}

export class QZ_TreeDiagram_IDSettings extends PowerUpPanel<QZ_TreeDiagram_ID> {
  override controls() {
    const folds = autoFold(this);
    const [diagram, other] = this.components;
    const load = html`<button class="qz-btn is-wide" @click=${() => diagram?.openImport()}>${icon('upload')}Import</button>`;
    return [
      dropDown('Theme', this.property('treeTheme'), treeThemes, { width: 'wide' }),
      colorRows(colorsOf(this)),
      folds &&
        choice(
          'Large trees',
          { value: String(folds.value), write: (text) => folds.write(text === 'true') },
          { true: 'Start folded', false: 'Start open' },
          { width: 'wide' },
        ),
      other ? '' : load,
    ];
  }
}

export class QZ_TreeDiagram_IDQuickSettings extends PowerUpToolbar<QZ_TreeDiagram_ID> {
  override controls() {
    const [diagram, other] = this.components;
    const folds = autoFold(this);
    const theme = this.property('treeTheme');
    const themes = Object.entries(treeThemes).map(([name, label]) => ({
      label,
      checked: theme.value === name,
      run: () => theme.write(name),
    }));
    return [
      menuTool('Theme', 'palette', themes),
      colorTools(colorsOf(this)),
      folds && toggleButton('Auto-fold', folds, 'fold'),
      diagram && !other && toolButton('Import', 'upload', () => diagram.openImport()),
    ];
  }
}
