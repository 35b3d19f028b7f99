import { QZ_AISelectionSettings } from './QZ_AISelectionSettings.ts';
import { QZ_AISettings, QZ_AITextPanelSettings } from './QZ_AISettings.ts';
import { QZ_AITextSettings } from './QZ_AITextSettings.ts';
import { QZ_BackgroundSettings } from './QZ_BackgroundSettings.ts';
import { QZ_BorderSettings } from './QZ_BorderSettings.ts';
import { QZ_CSSSettings } from './QZ_CSSSettings.ts';
import { QZ_FontSettings2 } from './QZ_FontSettings2.ts';
import { QZ_IconAssignSettings } from './QZ_IconAssignSettings.ts';
import { QZ_IconAssignSettings2 } from './QZ_IconAssignSettings2.ts';
import { QZ_LinkSettings } from './QZ_LinkSettings.ts';
import { QZ_ShadowSettings } from './QZ_ShadowSettings.ts';
import { QZ_SketchSettings } from './QZ_SketchSettings.ts';
import { QZ_ThemeSettings } from './QZ_ThemeSettings.ts';

/** The sections of every full panel, from top to bottom. Each shows where a component has what it edits. */
export const panelParts = [
  QZ_IconAssignSettings,
  QZ_BackgroundSettings,
  QZ_BorderSettings,
  QZ_SketchSettings,
  QZ_ShadowSettings,
  QZ_FontSettings2,
  QZ_IconAssignSettings2,
  QZ_AISettings,
  QZ_AITextPanelSettings,
  QZ_AISelectionSettings,
  QZ_LinkSettings,
  QZ_ThemeSettings,
  QZ_CSSSettings,
];

/** The buttons of every quick toolbar, from left to right. */
export const toolbarParts = [
  QZ_BackgroundSettings,
  QZ_BorderSettings,
  QZ_SketchSettings,
  QZ_FontSettings2,
  QZ_LinkSettings,
  QZ_AITextSettings,
  QZ_AISelectionSettings,
];
