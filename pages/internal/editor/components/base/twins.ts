/*
 * Ties the clean kinds of component to their hand-drawn ones: a check on a component, a table from
 * one kind's name to the other's, and the fills by name. Look a twin up here instead of building
 * its name, since the pattern breaks: `QZ_ImageComp` leads to `QZ_SketchImagePlaceholder` and
 * `QZ_HorizontalSlider2` to `QZ_SketchyHorizontalSlider`. A kind without an entry, such as
 * `QZ_VerticalLineChart`, gives undefined.
 */
import type { QZ_Component } from '../../model/QZ_Component.ts';

/**
 * The keys are the values that `FillStyle` admits, and the texts beside them are their titles, so
 * a title can be reworded without touching the type, while renaming a key changes it.
 */
export const fillStyles = { solid: 'Solid', hachure: 'Hachure', zigzag: 'Zigzag', 'cross-hatch': 'Cross-hatch' };
/**
 * Follows the keys above, so a fill added there is accepted here at once.
 */
export type FillStyle = keyof typeof fillStyles;

/** Whether a component is a hand-drawn kind, whose fill and outline mean something else than those of a clean one. */
export const isSketched = (component: QZ_Component): boolean => 'roughness' in component;

/** The hand-drawn twin of each kind of the palette that has one. */
export const twins: Readonly<Partial<Record<string, string>>> = {
  QZ_Rectangle2: 'QZ_SketchRectangle',
  QZ_Circle2: 'QZ_SketchCircle',
  QZ_Ellipse2: 'QZ_SketchEllipse',
  QZ_Rhombus: 'QZ_SketchRhombus',
  QZ_Triangle2: 'QZ_SketchTriangle',
  QZ_ImageComp: 'QZ_SketchImagePlaceholder',
  QZ_Line2: 'QZ_SketchLine',
  QZ_Arrowa: 'QZ_SketchArrow',
  QZ_Dimension: 'QZ_SketchDimension',
  QZ_HRuler2: 'QZ_SketchHRuler',
  QZ_VRuler2: 'QZ_SketchVRuler',
  QZ_VerticalBracket_html: 'QZ_SketchVerticalBracket',
  QZ_ChatBubble: 'QZ_SketchChatBubble',
  QZ_Tooltip: 'QZ_SketchTooltip',
  QZ_Button2: 'QZ_SketchButton',
  QZ_CheckBox2: 'QZ_SketchCheckBox',
  QZ_RadioButton2: 'QZ_SketchRadioButton',
  QZ_TextInput2: 'QZ_SketchTextInput',
  QZ_TextArea2: 'QZ_SketchTextArea',
  QZ_Dropdown2: 'QZ_SketchDropdown',
  QZ_Spinner3: 'QZ_SketchSpinner',
  QZ_DateInput: 'QZ_SketchDateInput',
  QZ_HorizontalSlider2: 'QZ_SketchyHorizontalSlider',
  QZ_VScrollBar2: 'QZ_SketchVScrollBar',
  QZ_ButtonBar_html: 'QZ_SketchButtonBar',
  QZ_MenuBar_html: 'QZ_SketchMenuBar',
  QZ_TabBar_html: 'QZ_SketchTabBar',
  QZ_WedgeBar: 'QZ_SketchWedgeBar',
  QZ_List_html: 'QZ_SketchList',
  QZ_Panel: 'QZ_SketchPanel',
  QZ_GroupBox: 'QZ_SketchGroupBox',
  QZ_BrowserFrame: 'QZ_SketchBrowserFrame',
  QZ_Android7: 'QZ_SketchAndroid7',
  QZ_iPad4: 'QZ_SketchiPad4',
  QZ_iPhone7: 'QZ_SketchiPhone7',
  QZ_iPhoneX: 'QZ_SketchiPhoneX',
  QZ_PieChart2: 'QZ_SketchPieChart2',
  QZ_HorizontalLineChart: 'QZ_SketchHorizontalLineChart',
  QZ_HorizontalBarChart: 'QZ_SketchHorizontalBarChart',
  QZ_VerticalBarChart: 'QZ_SketchVerticalBarChart',
  QZ_AreaChart: 'QZ_SketchAreaChart',
  QZ_RadarChart: 'QZ_SketchRadarChart',
  QZ_ScatterChart: 'QZ_SketchScatterChart',
  QZ_BubbleChart: 'QZ_SketchBubbleChart',
};
