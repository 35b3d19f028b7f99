/*
 * Offers the choice of theme twice, as a drop-down in the settings and as a menu in the toolbar,
 * both through the property `kbTheme`.
 */
import { dropDown } from '#common/widgets/controls.ts';
import { menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { graphThemes, type QZ_KnowledgeGraph_ID } from './QZ_KnowledgeGraph_ID.ts';

export class QZ_KnowledgeGraph_IDSettings extends PowerUpPanel<QZ_KnowledgeGraph_ID> {
  override controls() {
    return [dropDown('Theme', this.property('kbTheme'), graphThemes, { width: 'wide' })];
  }
}

export class QZ_KnowledgeGraph_IDQuickSettings extends PowerUpToolbar<QZ_KnowledgeGraph_ID> {
  override controls() {
    const theme = this.property('kbTheme');
    // The check mark compares with the value at the time the controls are built.
    const themes = Object.entries(graphThemes).map(([name, label]) => ({
      label,
      checked: theme.value === name,
      run: () => theme.write(name),
    }));
    return [menuTool('Theme', 'palette', themes)];
  }
}
