/*
 * Offers the direction and the theme of the selected mind maps, once as drop-downs in the settings
 * panel and once as menus in the quick toolbar. Both take their labels from the same tables and
 * write through the same properties, so a choice has the same effect in either place.
 */
import type { IconName } from '#common/icons.ts';
import { dropDown, type Property } from '#common/widgets/controls.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { documentProperty, menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { Direction } from './place-map.ts';
import { mapThemes, type QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

/**
 * The order here is that of the entries in both controls. `top` is called Downwards because the
 * root stands at the top and the levels follow below it.
 */
const directions: Readonly<Record<Direction, { readonly label: string; readonly icon: IconName }>> = {
  right: { label: 'To the right', icon: 'arrow-right' },
  left: { label: 'To the left', icon: 'arrow-left' },
  top: { label: 'Downwards', icon: 'arrow-down' },
  center: { label: 'To both sides', icon: 'arrows-horizontal' },
};

/** The direction in which the map grows. After turning several maps, none stays selected. */
function direction(panel: Settings<QZ_MindMap_ID>): Property<Direction> {
  // Reads `layout` but writes `direction`.
  const { value, write } = documentProperty(
    panel,
    ({ layout }) => layout,
    (map, direction: Direction) => Object.assign(map, { direction }),
  );
  const turn = (direction: Direction) => {
    write(direction);
    if (panel.components.length > 1) panel.editor.clearSelection();
  };
  return { value, write: turn };
}

export class QZ_MindMap_IDSettings extends PowerUpPanel<QZ_MindMap_ID> {
  override controls() {
    const labels = Object.fromEntries(Object.entries(directions).map(([name, { label }]) => [name, label])) as Record<Direction, string>;
    return [
      dropDown('Direction', direction(this), labels, { width: 'wide' }),
      dropDown('Theme', this.property('mindmapTheme'), mapThemes, { width: 'wide' }),
    ];
  }
}

export class QZ_MindMap_IDQuickSettings extends PowerUpToolbar<QZ_MindMap_ID> {
  override controls() {
    const [way, theme] = [direction(this), this.property('mindmapTheme')];
    const ways = Object.entries(directions).map(([name, { label, icon }]) => ({
      label,
      icon,
      checked: way.value === name,
      // `Object.entries` gives its keys as plain strings, hence the cast.
      run: () => way.write(name as Direction),
    }));
    const themes = Object.entries(mapThemes).map(([name, label]) => ({
      label,
      checked: theme.value === name,
      run: () => theme.write(name),
    }));
    // Without a value no entry is checked, and the button shows the icon of `center`.
    return [menuTool('Direction', directions[way.value ?? 'center'].icon, ways), menuTool('Theme', 'palette', themes)];
  }
}
