import { colorOr } from '#common/utils/colours.ts';
import { defaultGroupColor } from '#contract/powerups/gantt.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { type Colors, colorRows, colorTools, documentColor, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';

/** The colour of the selected group. */
function colorsOf(panel: Settings<QZ_GanttChart_ID>): Colors {
  const group = panel.components[0]?.selectedGroup;
  if (!group) return [];
  const read = () => colorOr(group.color, defaultGroupColor);
  const color = documentColor(panel, read, (gantt, color) => gantt.change('setgroupcolor', { groupId: group.id, color }));
  return [['Group colour', 'paint', color]];
}

export class QZ_GanttChart_IDSettings extends PowerUpPanel<QZ_GanttChart_ID> {
  override controls() {
    return colorRows(colorsOf(this));
  }
}

export class QZ_GanttChart_IDQuickSettings extends PowerUpToolbar<QZ_GanttChart_ID> {
  protected override get takeover(): unknown {
    return this.components[0]?.selectedGroup ? colorTools(colorsOf(this)) : super.takeover;
  }
}
