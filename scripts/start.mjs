/*
 * Launches boot.js and main.js first, then adds the application to the system's menu unless
 * QZ_HEADLESS is set.
 */
import { launch } from './launch.mjs';

await launch('boot.js', 'main.js');
// A failure here is only printed, so it does not end the start.
if (!process.env.QZ_HEADLESS) await addToMenu().catch((error) => console.error(`Quazel could not be added to the menu: ${error.message}`));

async function addToMenu() {
  if (process.platform !== 'win32') (await import('./desktop-entry.mjs')).addCommand();
  if (process.platform === 'linux') await (await import('./desktop-entry.mjs')).addToDesktop();
  if (process.platform === 'darwin') await (await import('./mac-application.mjs')).addToApplications();
  if (process.platform === 'win32') await (await import('./start-menu.mjs')).addToStartMenu();
}
