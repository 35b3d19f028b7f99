/*
 * Keeps the lanes as one encoded text, while a framed page shows them and carries out the commands
 * that are posted to it. A colour or button of the panel or toolbar posts such a command, and the
 * result comes back as a savedata message through setReceiveMessage, which also fits the height.
 * The page tells which lane is selected; that id is kept here and decides whether the controls act
 * on one lane or on all.
 */
import { type Envelope, encodeDocument, type Handlers } from '../../../../../../contract/powerups/frame.ts';
import {
  type Lane,
  type Lanes,
  laneSettings,
  lowestSwimlane,
  newLane,
  readLanes,
  type SwimlaneProtocol,
  swimlaneNames,
  totalHeight,
} from '../../../../../../contract/powerups/swimlane.ts';
import { colorOr } from '../../../../common/powerups/item-parts.ts';
import { toolButton } from '../../../../common/widgets/controls.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { withProperties } from '../../base/kind.ts';
import { colorRows, colorTools, PowerUpPanel, PowerUpToolbar, pageColor } from '../base/PowerUpToolbar.ts';
import { Planning } from '../framed/Planning.ts';
import { powerUpFont } from '../framed/PowerUp.ts';

const firstLanes: Lanes = { rows: [1, 2, 3].map((number) => ({ id: `row_${number}`, ...newLane, flex: 1 })), settings: laneSettings };

/**
 * The height is worked out from the same three rows that are encoded, so a new swimlane starts
 * with a size that fits its lanes.
 */
const swimlane = { swimlaneData: encodeDocument(firstLanes), esize: { width: 880, height: totalHeight(firstLanes.rows) } };

/** Lanes to lay a process out on. */
export class QZ_Swimlane_ID extends withProperties(Planning<SwimlaneProtocol, Lanes>, swimlane, powerUpFont()) {
  override readonly kindTitle = 'Swimlane';
  readonly kindIcon = 'layout-rows';
  readonly frameNames = swimlaneNames;
  readonly mergedTexts = ['swimlaneData'] as const;
  readonly generating = { noun: 'Swimlane', subject: 'swimlane', aitype: 'genswimlane', mainList: 'rows', onlyCreates: true };
  selectedRowId = '';

  protected readonly commands: Handlers<SwimlaneProtocol['up']> = {
    rowselected: (selection) => this.showRowSettings(selection),
    rowdeselected: () => this.hideRowSettings(),
  };

  protected read(value: unknown): Lanes {
    return readLanes(value);
  }

  protected initFields() {
    return { height: this.height };
  }

  protected override ownState() {
    return { setheight: this.initFields() };
  }

  protected itemsOf() {
    return [];
  }

  /**
   * Looked up anew at each use, so an id whose lane has been removed, or the empty id, gives
   * undefined and the controls turn to all lanes.
   */
  get selectedRow(): Lane | undefined {
    return this.document?.rows.find(({ id }) => id === this.selectedRowId);
  }

  /** The height belongs to the step that adds or removes a lane: after undo the others lie under their shapes again. */
  override setReceiveMessage(message: Envelope): void {
    // Counted before the message is handled, because the document is read again afterwards to see
    // whether lanes came or went.
    const before = this.document?.rows.length;
    if (message.cmd !== 'savedata' || this.isReadonly) super.setReceiveMessage(message);
    else
      QZ_ChangeManager.edit([this], () => {
        super.setReceiveMessage(message);
        const rows = this.document?.rows;
        // Without an earlier document there is nothing to compare with, so the size stands. The
        // same goes for a change of text or colour, which leaves the count as it was.
        if (before && rows && rows.length !== before)
          this.esize = { width: this.width, height: Math.max(lowestSwimlane, totalHeight(rows)) };
      });
  }

  override stopInteract(): void {
    super.stopInteract();
    this.hideRowSettings();
  }

  showRowSettings({ rowId }: { rowId: string }): void {
    this.selectedRowId = rowId;
    this.updatePanels();
  }

  hideRowSettings(): void {
    // Selecting the empty id clears the selection and redraws the panels by the same path.
    this.showRowSettings({ rowId: '' });
  }
}

/** The colour of the selected lane, or else those of all. */
function colorsOf(swimlane: QZ_Swimlane_ID | undefined) {
  if (!swimlane?.document) return [];
  const { rows, settings } = swimlane.document;
  const { selectedRow, selectedRowId: rowId } = swimlane;
  // The id goes along when a lane is selected; the commands for all lanes are sent without one.
  const connect = (value: unknown, otherwise: string, cmd: 'setrowcolor' | 'setselectedrowcolor' | 'setbordercolor' | 'setfontcolor') =>
    pageColor(colorOr(value, otherwise), (color) => swimlane.post(cmd, { color, ...(selectedRow && { rowId }) }));
  if (selectedRow) return [['Lane colour', 'paint', connect(selectedRow.color, newLane.color, 'setselectedrowcolor')]] as const;
  // One button stands for all lanes, so it shows the colour of the first, or that of a new lane
  // when there are no rows.
  return [
    ['All lanes', 'background', connect(rows[0]?.color, newLane.color, 'setrowcolor')],
    ['Borders', 'border-all', connect(settings.borderColor, laneSettings.borderColor, 'setbordercolor')],
    ['Titles', 'letter-t', connect(settings.fontColor, laneSettings.fontColor, 'setfontcolor')],
  ] as const;
}

export class QZ_Swimlane_IDSettings extends PowerUpPanel<QZ_Swimlane_ID> {
  override controls() {
    return colorRows(colorsOf(this.components[0]));
  }
}

export class QZ_Swimlane_IDQuickSettings extends PowerUpToolbar<QZ_Swimlane_ID> {
  private get colors(): unknown[] {
    return colorTools(colorsOf(this.components[0]));
  }

  protected override get takeover(): unknown {
    const [swimlane] = this.components;
    if (!swimlane?.selectedRow) return super.takeover;
    const remove = () => swimlane.post('deleterow', { rowId: swimlane.selectedRowId });
    // The last lane gets no delete button, so at least one remains when lanes are removed from
    // here.
    return [this.colors, swimlane.document?.rows.length === 1 ? '' : toolButton('Delete lane', 'trash', remove)];
  }

  override controls() {
    const add = () => {
      this.components[0]?.presence.enter();
      this.components[0]?.post('addrow', {});
    };
    // The action reaches the first component alone, so the button is left out when several are
    // selected.
    return [this.colors, this.components.length === 1 ? toolButton('Add lane', 'row-insert-bottom', add) : ''];
  }
}
