/*
 * Opens the account menu at the button that was clicked, building its entries afresh each time so
 * that they match the present theme and list of other apps.
 */
import { tellProblem } from '#common/problems.ts';
import { chooseTheme, currentTheme } from '#common/theme.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { openContactForm } from '#subjects/account/contact-support.ts';
import { legacyApps, openLegacyApp } from '../legacy-apps.ts';
import type { QZ_Main } from '../QZ_Main.ts';

export function openAccountMenu(main: QZ_Main, { currentTarget }: Event): void {
  // Read on opening: in the dark theme the entry offers the light one, with the sun icon.
  const isDark = currentTheme() === 'dark';
  // A failure to open an app goes to tellProblem. Without apps, the entry below becomes false.
  const apps = legacyApps().map(({ name, label }) => ({ label, run: () => void openLegacyApp(name).catch(tellProblem) }));
  openMenu(currentTarget as HTMLElement, [
    { label: 'Account settings', icon: 'user', run: () => void main.openAccountSettings() },
    { label: isDark ? 'Light theme' : 'Dark theme', icon: isDark ? 'sun' : 'moon', run: () => chooseTheme(isDark ? 'light' : 'dark') },
    apps.length > 0 && { label: 'Other apps', icon: 'external-link', items: apps },
    { label: 'Contact support', icon: 'mail', run: () => void openContactForm('Message Sent') },
    'line',
    { label: 'Log out', icon: 'logout', run: () => void main.logoutHandler() },
  ]);
}
