import { chooseTheme, currentTheme } from '../../common/theme.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function openAccountMenu(main: QZ_Main, { currentTarget }: Event): void {
  const isDark = currentTheme() === 'dark';
  openMenu(currentTarget as HTMLElement, [
    { label: 'Account settings', icon: 'user', run: () => void main.openAccountSettings() },
    { label: isDark ? 'Light theme' : 'Dark theme', icon: isDark ? 'sun' : 'moon', run: () => chooseTheme(isDark ? 'light' : 'dark') },
    { label: 'Contact support', icon: 'mail', run: () => void main.openContactForm() },
    'line',
    { label: 'Log out', icon: 'logout', run: () => void main.logoutHandler() },
  ]);
}
