/*
 * Offers the colours and commands of a swimlane in the settings panel and the toolbar. Both take
 * their colours from colorsOf, which looks at the first component: with a lane selected there, it
 * offers the colour of that lane, otherwise those of the whole swimlane. deleteLane serves the
 * toolbar here and the keys of the component.
 */
import { colorOr } from '#common/utils/colours.ts';
import { type Command, commandButton } from '#common/widgets/command.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { laneSettings, newLane } from '#contract/powerups/swimlane.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { type Colors, colorRows, colorTools, documentColor, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { QZ_Swimlane_ID } from './QZ_Swimlane_ID.ts';

/** The command that deletes a lane. Its keys are heard while a lane is selected, and its button stands in the toolbar. */
export const deleteLane: Command<QZ_Swimlane_ID> = {
  label: 'Delete lane',
  icon: 'trash',
  keys: ['Delete', 'Backspace'],
  // Withheld when exactly one lane is left, so that a swimlane keeps at least one.
  isOffered: ({ document }) => document?.rows.length !== 1,
  run: (swimlane) => swimlane.removeRow(swimlane.selectedRowId),
};

/** The colour of the selected lane, or else those of all selected components. */
function colorsOf(panel: Settings<QZ_Swimlane_ID>): Colors {
  // A lane selected in the first component decides, even if more components are selected.
  const row = panel.components[0]?.selectedRow;
  if (row) {
    const read = () => colorOr(row.color, newLane.color);
    const color = documentColor(panel, read, (swimlane, color) => swimlane.change('setselectedrowcolor', { rowId: row.id, color }));
    return [['Lane colour', 'paint', color]];
  }
  // Shows the colour of the first lane, as lanes may differ, but sets it for all.
  const lanes = documentColor(
    panel,
    ({ document }) => colorOr(document?.rows[0]?.color, newLane.color),
    (swimlane, color) => swimlane.change('setrowcolor', { color }),
  );
  const borders = documentColor(
    panel,
    ({ document }) => colorOr(document?.settings.borderColor, laneSettings.borderColor),
    (swimlane, color) => swimlane.change('setbordercolor', { color }),
  );
  const titles = documentColor(
    panel,
    ({ document }) => colorOr(document?.settings.fontColor, laneSettings.fontColor),
    (swimlane, color) => swimlane.change('setfontcolor', { color }),
  );
  return [
    ['All lanes', 'background', lanes],
    ['Borders', 'border-all', borders],
    ['Titles', 'letter-t', titles],
  ];
}

export class QZ_Swimlane_IDSettings extends PowerUpPanel<QZ_Swimlane_ID> {
  override controls() {
    return colorRows(colorsOf(this));
  }
}

export class QZ_Swimlane_IDQuickSettings extends PowerUpToolbar<QZ_Swimlane_ID> {
  protected override get takeover(): unknown {
    const [swimlane] = this.components;
    // Without a selected lane the usual toolbar stays.
    if (!swimlane?.selectedRow) return super.takeover;
    return [colorTools(colorsOf(this)), commandButton(deleteLane, swimlane)];
  }

  override controls() {
    const [swimlane, other] = this.components;
    const add = () => {
      // Entered first, because addRow goes straight on to writing the new lane's title.
      swimlane?.presence.enter();
      swimlane?.addRow();
    };
    // With several components selected it would be unclear which one gets the lane, so the button
    // is left out.
    return [colorTools(colorsOf(this)), other ? '' : toolButton('Add lane', 'row-insert-bottom', add)];
  }
}
