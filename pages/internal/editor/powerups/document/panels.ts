/*
 * Puts the settings of a document into two places: a panel with rows and a toolbar with menus.
 * Both are built from the same two bindings, one for the text colour and one for the background
 * theme, so a change to a binding reaches both. While a document is being written, the toolbar
 * gives way to the writing tools.
 */
import { dropDown } from '#common/widgets/controls.ts';
import { row } from '../../components/base/rows.ts';
import type { Settings } from '../../components/base/Settings.ts';
import type { AnyPart } from '../../components/base/SettingsPart.ts';
import { QZ_FontSettings2 } from '../../components/settingparts/QZ_FontSettings2.ts';
import {
  colorRows,
  colorTools,
  documentColor,
  documentProperty,
  IllustratedToolbar,
  menuTool,
  PowerUpPanel,
} from '../base/PowerUpToolbar.ts';
import { grounds } from './grounds.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import { writingTools } from './writing-tools.ts';

/**
 * A list with one entry, since the rows and the tools for colours both take several.
 */
const colorsOf = (panel: Settings<QZ_Document_ID>) => {
  const assign = (component: QZ_Document_ID, fontColor: string) => Object.assign(component, { fontColor });
  return [['Text colour', 'letter-t', documentColor(panel, ({ fontColor }) => fontColor, assign)]] as const;
};

const groundOf = (panel: Settings<QZ_Document_ID>) =>
  documentProperty(
    panel,
    ({ backgroundTheme }) => backgroundTheme,
    (component, backgroundTheme) => Object.assign(component, { backgroundTheme }),
  );

/** The text has a size of its own for each of its parts, so a family and the padding are all that is offered. */
const isOffered = (part: AnyPart) => part instanceof QZ_FontSettings2 || part.isNeeded;

export class QZ_Document_IDSettings extends PowerUpPanel<QZ_Document_ID> {
  protected override shows = isOffered;

  override controls() {
    return [...colorRows(colorsOf(this)), row('Background theme', dropDown('Background theme', groundOf(this), grounds))];
  }
}

export class QZ_Document_IDQuickSettings extends IllustratedToolbar<QZ_Document_ID> {
  protected override shows = isOffered;

  override controls() {
    const { value, write } = groundOf(this);
    // The ids of the grounds are what is stored; the labels are only shown.
    const items = Object.entries(grounds).map(([id, label]) => ({ label, checked: id === value, run: () => write(id) }));
    return [...colorTools(colorsOf(this)), menuTool('Background theme', 'background', items)];
  }

  protected override get takeover(): unknown {
    // Only the first component is asked whether it has an open view. A takeover by the base class
    // comes before the writing tools.
    const [first] = this.components;
    return super.takeover ?? (first?.view ? writingTools(first) : undefined);
  }
}
