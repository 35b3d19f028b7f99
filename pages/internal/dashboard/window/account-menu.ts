import { openMenu } from '../../common/widgets/menu.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function openAccountMenu(main: QZ_Main, { currentTarget }: Event): void {
  openMenu(currentTarget as HTMLElement, [{ label: 'Log out', icon: 'logout', run: () => void main.logoutHandler() }]);
}
