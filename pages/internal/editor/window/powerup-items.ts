import { QZ_PowerupManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The menu items for power-ups, by their ids and names. Those that the store lacks are disabled. `opened` runs once the panel is there. */
export async function powerupItems(
  editor: EditorController,
  names: Readonly<Record<string, string>>,
  opened: () => unknown,
): Promise<MenuItem[]> {
  const offered = await QZ_PowerupManager.listAllPowerups(QZ_UserSession.getUser(), null).catch(() => []);
  return Object.entries(names).map(([id, label]): MenuItem => {
    const open = async () => {
      const powerups = await editor.use('powerupController');
      if (await powerups?.openPowerupbyID(id)) opened();
    };
    const isOffered = offered.some((powerup) => powerup.id === id);
    return isOffered ? { label, run: () => void open() } : { label, disabled: true, hint: 'Not set up on this service' };
  });
}
